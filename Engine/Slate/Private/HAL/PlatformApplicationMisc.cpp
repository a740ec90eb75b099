#include "HAL/PlatformApplicationMisc.h"

static FString GClipboardText;

void FPlatformApplicationMisc::ClipboardCopy(const TCHAR* Text) { GClipboardText = Text; }

void FPlatformApplicationMisc::ClipboardPaste(FString& OutText) { OutText = GClipboardText; }
