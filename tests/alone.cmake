# On a busy computer one of its twelve readings can stay silent.
set_tests_properties(speech.Sound.GoesOnAfterAPauseInItsFirstMoments PROPERTIES RUN_SERIAL ON)
