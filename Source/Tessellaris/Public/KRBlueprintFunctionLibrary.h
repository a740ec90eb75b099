#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "KRBlueprintFunctionLibrary.generated.h"

class APlayerController;

/** General functions of the game, for code and content. Bad input gives an empty, null or false result. */
UCLASS()
class TESSELLARIS_API UKRBlueprintFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Returns to the main menu. A host takes all players with it; a client leaves alone. */
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static void TravelToMainMenu( APlayerController* playerController );
	static void SendLocalPlayerToMainMenu( UWorld* world );

	/** Switches to a culture such as "en-US". The name is stored in the configuration even if there is no such culture. */
	UFUNCTION( BlueprintCallable, Category = "Localization" )
	static void ChangeLanguage( FString target );
	UFUNCTION( BlueprintPure, Category = "Localization" )
	static FString GetLanguage();
};
