#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "KRBlueprintFunctionLibrary.generated.h"

class APlayerController;

/** Functions of the game that code and content call everywhere. Bad input gives an empty, null or false result. */
UCLASS()
class TESSELLARIS_API UKRBlueprintFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** A host takes every player back with it, a client only leaves. */
	UFUNCTION( BlueprintCallable, Category = "Menu" )
	static void TravelToMainMenu( APlayerController* playerController );
	static void SendLocalPlayerToMainMenu( UWorld* world );

	/** The name of a culture, such as "en-US". The configuration keeps it, also if there is no such culture. */
	UFUNCTION( BlueprintCallable, Category = "Localization" )
	static void ChangeLanguage( FString target );
	UFUNCTION( BlueprintPure, Category = "Localization" )
	static FString GetLanguage();
};
