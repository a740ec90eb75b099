#pragma once

#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRLootSettings.generated.h"

/** The base class for settings of loot, which content defines and reads. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRLootSettings : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the default object of the class; null for no class. */
	UFUNCTION( BlueprintPure, Category = "Loot" )
	static UKRLootSettings* GetLootSettingsDefaultObject( TSubclassOf<UKRLootSettings> inClass );
};
