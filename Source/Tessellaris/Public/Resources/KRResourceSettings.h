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

/** How much a resource node gives at a time. */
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

	/** In relation to the other kinds. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Deposit" )
	float DropChance = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Deposit" )
	TSoftClassPtr<UKRResourceDescriptor> ResourceClass;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Deposit" )
	int32 MinAmount = 0;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Deposit" )
	int32 MaxAmount = 0;

	/** What one strike gives. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Deposit" )
	int32 MiningAmount = 0;
};

/** Numbers about items and resources that hold for the whole game. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Resource Settings") )
class TESSELLARIS_API UKRResourceSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Items in one slot, or -1 for a size without a number. */
	UFUNCTION( BlueprintPure, Category = "Resource" )
	int32 GetStackSizeFromEnum( EStackSize stackSize ) const;

	/** Rolls a kind of deposit. Without any that may be, the index is -1 and the package empty. */
	UFUNCTION( BlueprintCallable, Category = "Resource" )
	static FResourceDepositPackage GetRandomResourceDepositData( int32& out_resourceDepositPackageIdx, bool canBeRadioActive );

	/** The kind of deposit that holds the resource; the first kind, with the index -1, if there is none. */
	UFUNCTION( BlueprintCallable, Category = "Resource" )
	static FResourceDepositPackage GetResourceDepositDataFromClass(
		TSubclassOf<UKRResourceDescriptor> desiredResourceClass, int32& out_resourceDepositPackageIdx, UObject* worldContext );

	/** The mesh of items that have none. Loads it. */
	UStaticMesh* GetDefaultItemMesh() const;

	UPROPERTY( EditAnywhere, config, Category = "Deposit" )
	TArray<FResourceDepositPackage> mResourceDepositTable;

	/** By EResourceAmount, without the infinite one. */
	UPROPERTY( EditAnywhere, config, Category = "Node" )
	TArray<FInt32Interval> mResourceAmount;

	/** By EResourcePurity: what the speed of extraction is divided by. */
	UPROPERTY( EditAnywhere, config, Category = "Node" )
	TArray<float> mPurityMultiplier;

	/** What water volumes offer. */
	UPROPERTY( EditAnywhere, config, Category = "Resource" )
	TSoftClassPtr<UKRResourceDescriptor> mWaterResourceDescriptor;

	UPROPERTY( EditAnywhere, config, Category = "Item" )
	TSoftObjectPtr<UStaticMesh> mDefaultItemMesh;

	/** Items in one slot. */
	UPROPERTY( EditAnywhere, config, Category = "Item" )
	TMap<EStackSize, int32> mStackSizes;

	UPROPERTY( EditAnywhere, config, Category = "Item" )
	TSoftClassPtr<AKRItemPickup_Spawnable> mItemDropClass;

	UPROPERTY( EditAnywhere, config, Category = "Node" )
	TMap<EResourcePurity, TSoftObjectPtr<UCurveFloat>> mGeyserPowerOutputCurves;
};
