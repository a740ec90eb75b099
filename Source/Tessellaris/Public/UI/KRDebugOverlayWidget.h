#pragma once

#include "Blueprint/UserWidget.h"
#include "Engine/TimerHandle.h"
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

/** Shows a page of debug text on top of the running game. It is updated once a second while it is on the screen. */
UCLASS( Abstract )
class TESSELLARIS_API UKRDebugOverlayWidget : public UUserWidget
{
	GENERATED_BODY()

public:
	// The base class has these two as well, but its versions do not start the updates.
	void AddToViewport( int32 zOrder = 0 );
	bool AddToPlayerScreen( int32 zOrder = 0 );
	void RemoveFromParent() override;

	/** Shows a page at once. */
	UFUNCTION( BlueprintCallable, Category = "Debug" )
	void SetDebugOverlayType( EDebugOverlayType type );
	UFUNCTION( BlueprintPure, Category = "Debug" )
	EDebugOverlayType GetCurrentDebugOverlayType() const { return mDebugOverlayType; }

	/** Collects the lines of the page, and hands them to the content. */
	UFUNCTION( BlueprintCallable, Category = "Debug" )
	void UpdateDebugOverlay();
	/** Shows the lines. An empty one separates two groups. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Debug" )
	void UpdateDebugOverlayData( const TArray<FString>& debugOverlayData );

	// --- Each appends the lines of one page ---

	UFUNCTION( BlueprintCallable, Category = "Debug" )
	void GetDefaultOverlayData( TArray<FString>& out_debugOverlayData );
	UFUNCTION( BlueprintCallable, Category = "Debug" )
	void GetStoryOverlayData( TArray<FString>& out_debugOverlayData );
	UFUNCTION( BlueprintCallable, Category = "Debug" )
	void GetOptionsOverlayData( TArray<FString>& out_debugOverlayData );
	UFUNCTION( BlueprintCallable, Category = "Debug" )
	void GetStatisticsOverlayData( TArray<FString>& out_debugOverlayData );
	UFUNCTION( BlueprintCallable, Category = "Debug" )
	void GetShoppingListOverlayData( TArray<FString>& out_debugOverlayData );
	UFUNCTION( BlueprintCallable, Category = "Debug" )
	void GetAdvancedGameSettingsOverlayData( TArray<FString>& out_debugOverlayData );
	UFUNCTION( BlueprintCallable, Category = "Debug" )
	void GetOnlineInfoOverlayData( TArray<FString>& out_debugOverlayData );

private:
	void KickOffUpdateTimer();
	void StopUpdateTimer();

	EDebugOverlayType mDebugOverlayType = EDebugOverlayType::DOT_Default;
	FTimerHandle mUpdateTimerHandle;
};
