#pragma once

#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRCreatureFamily.generated.h"

class UKRCreatureFamily;

/** How the creatures of one family regard another one. Neutral creatures may fight each other, but do not start it. */
UENUM( BlueprintType )
enum class ECreatureFamilyHostility : uint8
{
	CFH_Neutral,
	CFH_Friendly,
	CFH_Hostile,
};

/** A family of creatures. Families are classes of content, which are never instantiated. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRCreatureFamily : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the entry for exactly this family. Without one, the family is friendly to itself, its ancestors and its descendants. */
	UFUNCTION( BlueprintPure, Category = "Creature" )
	ECreatureFamilyHostility GetHostilityTowards( TSubclassOf<UKRCreatureFamily> otherFamily ) const;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	TMap<TSubclassOf<UKRCreatureFamily>, ECreatureFamilyHostility> mFamilyHostility;

	/** How creatures of this family regard all others, and those without a family. */
	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	ECreatureFamilyHostility mDefaultResponse = ECreatureFamilyHostility::CFH_Neutral;
};
