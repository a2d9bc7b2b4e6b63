# What the build makes out of the text files under resources/.
