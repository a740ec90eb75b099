#pragma once

#include "Engine/DeveloperSettings.h"
#include "UObject/SoftObjectPtr.h"
#include "KRDropPodSettings.generated.h"

class UKRItemDescriptor;

/** How valuable the items of a group are. A drop pod can override the number of items by it. */
UENUM( BlueprintType )
enum class EKRDropPodDebrisRarity : int32
{
	None,
	Common,
	Uncommon,
	Rare,
};

/** An item that may lie around a drop pod. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRDropPodDebrisItemEntry
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Drop Pod" )
	TSoftClassPtr<UKRItemDescriptor> ItemClass;

	// The smallest and the largest number of items, as fractions of a full stack.

	UPROPERTY( EditAnywhere, Category = "Drop Pod" )
	float MinStackSize = 0.f;

	UPROPERTY( EditAnywhere, Category = "Drop Pod" )
	float MaxStackSize = 0.f;
};

/** Items of which some are drawn, each at most once. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRDropPodDebrisGroup
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Drop Pod" )
	EKRDropPodDebrisRarity Rarity = EKRDropPodDebrisRarity::None;

	UPROPERTY( EditAnywhere, Category = "Drop Pod" )
	int32 MinItems = 0;

	UPROPERTY( EditAnywhere, Category = "Drop Pod" )
	int32 MaxItems = 0;

	UPROPERTY( EditAnywhere, Category = "Drop Pod" )
	TArray<FKRDropPodDebrisItemEntry> ItemPool;
};

/** What lies around the drop pods of one tier. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRDropPodDebrisPackage
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Drop Pod" )
	TArray<FKRDropPodDebrisGroup> ItemGroups;
};

/** What lies around crashed drop pods. */
UCLASS( config=Game, defaultconfig )
class TESSELLARIS_API UKRDropPodSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	static const UKRDropPodSettings* Get() { return GetDefault<UKRDropPodSettings>(); }

	/** The loot of each tier. A drop pod names its tier by the index. */
	UPROPERTY( config, EditAnywhere, Category = "Drop Pod" )
	TArray<FKRDropPodDebrisPackage> mDebrisPackageTiers;
};
