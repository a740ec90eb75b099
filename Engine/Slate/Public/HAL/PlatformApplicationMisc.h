#pragma once

#include "Containers/UnrealString.h"

/** The services of the desktop. This is a shell: the clipboard keeps its text inside the process. Game thread only. */
struct SLATE_API FPlatformApplicationMisc
{
	static void ClipboardCopy(const TCHAR* Text);
	static void ClipboardPaste(FString& OutText);
};
