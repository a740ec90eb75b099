#pragma once

#include "Blueprint/UserWidget.h"
#include "KRDebugOverlayWidget.generated.h"

/** The pages of the debug overlay. */
UENUM( BlueprintType )
enum class EDebugOverlayType : uint8
{
	DOT_Default,
	DOT_Story,
	DOT_Options,
	DOT_Statistics,
	DOT_ShoppingList,
	DOT_AdvancedGameSettings,
	DOT_OnlineInfo,
};

/** Shows debug text for developers on top of the running game. */
UCLASS( Abstract )
class TESSELLARIS_API UKRDebugOverlayWidget : public UUserWidget
{
	GENERATED_BODY()

public:
	// TODO(UI): the text of each page.
	UFUNCTION( BlueprintCallable, Category = "Debug" )
	void SetDebugOverlayType( EDebugOverlayType type ) { mDebugOverlayType = type; }
	UFUNCTION( BlueprintPure, Category = "Debug" )
	EDebugOverlayType GetDebugOverlayType() const { return mDebugOverlayType; }

private:
	EDebugOverlayType mDebugOverlayType = EDebugOverlayType::DOT_Default;
};
