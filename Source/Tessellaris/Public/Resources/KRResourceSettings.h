#pragma once

#include "Engine/DeveloperSettings.h"
#include "Math/Interval.h"
#include "Resources/KRItemDescriptor.h"
#include "UObject/SoftObjectPtr.h"
#include "KRResourceSettings.generated.h"

class AKRItemPickup_Spawnable;
class UCurveFloat;
class UKRResourceDescriptor;
class UStaticMesh;

/** The purity of a resource node, which decides how fast it can be extracted. */
UENUM( BlueprintType )
enum class EResourcePurity : uint8
{
	RP_Inpure,
	RP_Normal,
	RP_Pure,
	RP_MAX UMETA( Hidden ),
};

/** How much a resource node holds. */
UENUM( BlueprintType )
enum class EResourceAmount : uint8
{
	RA_Poor,
	RA_Normal,
	RA_Rich,
	RA_Infinite,
	RA_MAX UMETA( Hidden ),
};

/** One kind of resource deposit. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FResourceDepositPackage
{
	GENERATED_BODY()

	/** The chance of this deposit type, as a weight relative to the other types. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Deposit" )
	float DropChance = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Deposit" )
	TSoftClassPtr<UKRResourceDescriptor> ResourceClass;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Deposit" )
	int32 MinAmount = 0;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Deposit" )
	int32 MaxAmount = 0;

	/** The number of items that one mining strike gives. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Deposit" )
	int32 MiningAmount = 0;
};

/** Numbers about items and resources that hold for the whole game. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Resource Settings") )
class TESSELLARIS_API UKRResourceSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Returns how many items fit in one slot, or -1 if no number is configured for the size. */
	UFUNCTION( BlueprintPure, Category = "Resource" )
	int32 GetStackSizeFromEnum( EStackSize stackSize ) const;

	/** Picks a deposit type at random, weighted by DropChance. If none qualifies, the index is -1 and the package is empty. */
	UFUNCTION( BlueprintCallable, Category = "Resource" )
	static FResourceDepositPackage GetRandomResourceDepositData( int32& out_resourceDepositPackageIdx, bool canBeRadioActive );

	/** Finds the deposit type that holds the resource. If there is none, returns the first type and sets the index to -1. */
	UFUNCTION( BlueprintCallable, Category = "Resource" )
	static FResourceDepositPackage GetResourceDepositDataFromClass(
		TSubclassOf<UKRResourceDescriptor> desiredResourceClass, int32& out_resourceDepositPackageIdx, UObject* worldContext );

	/** Loads the resources of the deposit table and keeps them in memory, so that deposits can resolve them without loading. */
	void LoadDepositResources();

	/** Loads and returns the mesh for items that have none of their own. */
	UStaticMesh* GetDefaultItemMesh() const;

	UPROPERTY( EditAnywhere, config, Category = "Deposit" )
	TArray<FResourceDepositPackage> mResourceDepositTable;

	/** The amount that a node holds, indexed by EResourceAmount. The infinite amount has no entry. */
	UPROPERTY( EditAnywhere, config, Category = "Node" )
	TArray<FInt32Interval> mResourceAmount;

	/** The factor on the yield of a node, indexed by EResourcePurity. */
	UPROPERTY( EditAnywhere, config, Category = "Node" )
	TArray<float> mPurityMultiplier;

	/** The resource that is extracted from water volumes. */
	UPROPERTY( EditAnywhere, config, Category = "Resource" )
	TSoftClassPtr<UKRResourceDescriptor> mWaterResourceDescriptor;

	UPROPERTY( EditAnywhere, config, Category = "Item" )
	TSoftObjectPtr<UStaticMesh> mDefaultItemMesh;

	/** The number of items in one slot, for each stack size. */
	UPROPERTY( EditAnywhere, config, Category = "Item" )
	TMap<EStackSize, int32> mStackSizes;

	UPROPERTY( EditAnywhere, config, Category = "Item" )
	TSoftClassPtr<AKRItemPickup_Spawnable> mItemDropClass;

	UPROPERTY( EditAnywhere, config, Category = "Node" )
	TMap<EResourcePurity, TSoftObjectPtr<UCurveFloat>> mGeyserPowerOutputCurves;

private:
	UPROPERTY( Transient )
	TArray<TSubclassOf<UKRResourceDescriptor>> mLoadedDepositResources;
};
