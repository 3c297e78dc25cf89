# The two programs are added with the application.
