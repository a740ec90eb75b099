# gdb reads this file when it starts in this folder, once you trust the folder: see Docs/Debugging.md.
source Engine/CoreUObject/Printers.py
