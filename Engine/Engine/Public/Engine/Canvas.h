#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "Canvas.generated.h"

/** Writes lines of debug text below each other. A shell: it keeps the lines for a test to read. */
class ENGINE_API FDisplayDebugManager
{
public:
	void SetDrawColor(const FColor& NewColor) { DrawColor = NewColor; }
	void DrawString(const FString& InDebugString, const float& OptionalXOffset = 0.f) { DrawnStrings.Add(InDebugString); }
	void ShiftYDrawPosition(const float& YOffset) { YPos += YOffset; }

	/** Returns what was drawn, in order. For tests; the real engine has no such function. */
	const TArray<FString>& GetDrawnStrings() const { return DrawnStrings; }

private:
	FColor DrawColor = FColor::White;
	float YPos = 0.f;
	TArray<FString> DrawnStrings;
};

/** The surface on which a HUD draws. A shell. */
UCLASS(Transient, BlueprintType)
class ENGINE_API UCanvas : public UObject
{
	GENERATED_BODY()

public:
	FDisplayDebugManager DisplayDebugManager;
};
