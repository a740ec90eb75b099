#pragma once

#include "Debug/KRDebugMenu.h"
#include "DebugMenuTypes.generated.h"

/** A menu as content would make it. Its functions record their calls. */
UCLASS()
class URecordingDebugMenu : public UDebugMenu
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void Zoom(float Value) { Calls += FString::Printf(TEXT("Zoom %.2f;"), Value); }
	UFUNCTION()
	void Grid(bool bOn) { Calls += FString::Printf(TEXT("Grid %d;"), bOn); }
	UFUNCTION()
	void Steps(int32 Value) { Calls += FString::Printf(TEXT("Steps %d;"), Value); }
	/** Makes the menu longer while its items are being called, and runs a command of its own. */
	UFUNCTION()
	void Grow(bool bOn)
	{
		FName Name;
		Calls += TEXT("Grow;");
		for (int32 Index = 0; Index < 100; ++Index)
		{
			Item(*FString::Printf(TEXT("Grown%d"), Index), TEXT("Leaf"), Name);
			CheckBox(TEXT("Main"), TEXT("Grid"), Name, false, true);
		}
		ExecutePendingCommand();
	}

	FString Calls;
};
