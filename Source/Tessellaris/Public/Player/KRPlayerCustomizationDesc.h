#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KRPlayerCustomizationDesc.generated.h"

/** Describes one choice for the look of a player. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRPlayerCustomizationDesc : public UKRItemDescriptor
{
	GENERATED_BODY()

public:
	/** Returns whether players have the customization without unlocking it; true for an invalid class. */
	UFUNCTION( BlueprintPure, Category = "Customization" )
	static bool IsUnlockedByDefault( TSubclassOf<UKRPlayerCustomizationDesc> desc ) { return !desc || desc.GetDefaultObject()->mIsUnlockedByDefault; }

protected:
	// TODO(Player): the visibility flag, and the subclasses for helmets and trinkets.
	UPROPERTY( EditDefaultsOnly, Category = "Customization" )
	bool mIsUnlockedByDefault = true;
};
