// Lets a module exist before its first source does.
