#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildablePowerBooster.generated.h"

class UKRItemDescriptorPowerBoosterFuel;

/**
 * Produces a fixed amount of power, and raises the production of its whole circuit group by a fraction: a base boost always, and more while it burns
 * fuel from its inputs. It needs a circuit with an intact fuse, but no power. The item that is burning does not survive a load.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePowerBooster : public AKRBuildableFactory
{
	GENERATED_BODY()

public:
	AKRBuildablePowerBooster( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void PostInitProperties() override;
	void BeginPlay() override;

	// AKRBuildableFactory
	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	bool CanProduce_Implementation() const override { return Super::CanProduce_Implementation() && HasPower() && HasFuel(); }
	void SetIsProductionPaused( bool isPaused ) override;
	float GetProductionProgress() const override;
	float GetProductionCycleTime() const override { return mCurrentFuelDuration; }
	float GetDefaultProductionCycleTime() const override { return mCurrentFuelDuration; }
	/** Counts a booster without fuel as half productive, since it still gives its base boost. */
	float GetProductivity() const override { return Super::GetProductivity() * 0.5f + 0.5f; }

	/** Returns the megawatts that the booster produces itself. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetBasePowerProduction() const { return mBasePowerProduction; }
	/** Returns the current boost, as a fraction. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetBoostPercentage() const { return mBaseBoostPercentage + mCurrentFuelBoostPercentage; }

	UFUNCTION( BlueprintPure, Category = "Power" )
	UKRInventoryComponent* GetFuelInventory() const { return mFuelInventory; }
	/** Returns whether an item is burning or waiting in the slot. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool HasFuel() const;
	/** Returns whether the class derives from one of the fuels that the booster accepts. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool IsValidFuel( TSubclassOf<UKRItemDescriptor> itemClass ) const;

protected:
	// AKRBuildableFactory
	bool Factory_HasPower() const override;
	void Factory_CollectInput_Implementation() override;
	void Factory_TickProducing( float dt ) override;

	/** Takes one item from the slot and starts to burn it. Does nothing if the slot holds no fuel. Server only. */
	virtual void LoadFuel();

private:
	void ResolveFuelClasses();
	bool FilterFuelClasses( TSubclassOf<UObject> object, int32 idx ) const;
	/** Returns the class of the fuel that waits in the slot, or null. */
	TSubclassOf<UKRItemDescriptor> GetWaitingFuelClass() const;
	bool HasRoomForFuel( const FInventoryItem& item ) const;

	/** Burns fuel for this many seconds, loading as many items as that takes. */
	void BurnFuel( float seconds );
	void SetCurrentFuel( TSubclassOf<UKRItemDescriptor> fuelClass, float boostPercentage );

	/** In megawatts. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mBasePowerProduction = 0.f;

	/** The boost without fuel, as a fraction. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mBaseBoostPercentage = 0.f;

	/** What the burning item adds. Replicated conditionally. */
	UPROPERTY()
	float mCurrentFuelBoostPercentage = 0.f;

	/** The fuels that the booster accepts. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	TArray<TSoftClassPtr<UKRItemDescriptorPowerBoosterFuel>> mDefaultFuelClasses;

	/** Those of them that could be loaded. Replicated conditionally. */
	UPROPERTY()
	TArray<TSubclassOf<UKRItemDescriptor>> mAvailableFuelClasses;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mFuelInventory;

	UPROPERTY()
	TArray<TObjectPtr<UKRFactoryConnectionComponent>> mCachedInputConnections;

	int32 mFuelInventoryIndex = 0;

	/** The server's last answer of HasFuel, which clients repeat. */
	UPROPERTY( SaveGame, Replicated )
	mutable bool mHasFuelCached = false;

	// The burning item, its full burn time and the rest of that time, in seconds. All three are replicated conditionally.
	UPROPERTY( SaveGame )
	TSubclassOf<UKRItemDescriptor> mCurrentFuelClass;
	UPROPERTY()
	float mCurrentFuelDuration = 0.f;
	UPROPERTY()
	float mCurrentFuelDurationLeft = 0.f;
};
