#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "WidgetEvents.generated.h"

class UKRAudioMessage;
class UKRDebugOverlayWidget;
class UKRPlayerNameTagWidget;

/** The bodies of the events that single widgets answer. */
UCLASS()
class SAMPLECONTENT_API UWidgetEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void StartMessage( UKRAudioMessage* message );
	/** Returns the line that is being spoken, or the text that replaces all lines. */
	UFUNCTION()
	static FText GetMessageText( UKRAudioMessage* message );

	/** Writes the lines into the overlay's text block "Lines". */
	UFUNCTION()
	static void ShowDebugLines( UKRDebugOverlayWidget* overlay, const TArray<FString>& debugOverlayData );

	/** Writes the player's name into the tag's text block "Name", in his colour. */
	UFUNCTION()
	static void ShowPlayerName( UKRPlayerNameTagWidget* nameTag );
};
