# On a busy computer one of its twelve readings can stay silent: after a pause libpulse 16.1 can lose its clock. 17.0
# doesn't.
set_tests_properties(speech.Sound.GoesOnAfterAPauseInItsFirstMoments PROPERTIES RUN_SERIAL ON)
