#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "PhotoEvents.generated.h"

class AKRPlayerController;
class UKRPhotoModeWidget;

/** The bodies of the events of photo mode. */
UCLASS()
class SAMPLECONTENT_API UPhotoEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Shows the screen of photo mode, or removes it and gives the player his own view and his mouse back. */
	UFUNCTION()
	static void UpdatePhotoScreen( AKRPlayerController* controller );
	/** Returns the screen of photo mode, or null while there is none. */
	UFUNCTION()
	static UKRPhotoModeWidget* GetPhotoScreen( AKRPlayerController* controller );
	/** Hides or shows the text with the keys. */
	UFUNCTION()
	static void ToggleInstructions( AKRPlayerController* controller );

	/** Logs where a picture would have been taken, since nothing is rendered. */
	UFUNCTION()
	static void TakePhoto( UKRPhotoModeWidget* screen );
};
