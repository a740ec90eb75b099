#pragma once

#include "Buildables/KRBuildableGenerator.h"
#include "UObject/SoftObjectPtr.h"
#include "KRBuildableGeneratorFuel.generated.h"

class UKRPipeConnectionComponent;

/**
 * A generator that burns solid or fluid fuel, one load at a time, as fast as its circuit draws power.
 * It may also need a supplemental fluid, which it uses up in proportion to the energy burnt.
 */
UCLASS()
class TESSELLARIS_API AKRBuildableGeneratorFuel : public AKRBuildableGenerator
{
	GENERATED_BODY()

public:
	AKRBuildableGeneratorFuel();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	void PostLoad() override;
	void BeginPlay() override;
	void Factory_Tick( float dt ) override;
	bool CanStartPowerProduction_Implementation() const override;
	/** Applies the potential at once, because a generator has no cycle to wait for. */
	void SetPendingPotential( float newPendingPotential ) override;

	/** Returns whether the item is one of the generator's fuels, or derives from one, and holds energy. */
	UFUNCTION( BlueprintPure, Category = "Fuel" )
	bool IsValidFuel( TSubclassOf<UKRItemDescriptor> itemClass ) const;
	UFUNCTION( BlueprintPure, Category = "Fuel" )
	bool IsValidSupplementalResource( TSubclassOf<UKRItemDescriptor> itemClass ) const
	{
		return mRequiresSupplementalResource && itemClass == mSupplementalResourceClass;
	}

	/** Returns whether a load of fuel is burning or can be taken from the fuel slot. A client returns the server's last answer. */
	UFUNCTION( BlueprintPure, Category = "Fuel" )
	bool HasFuel() const;
	/** Returns whether a supplemental load is in use or can be taken from its slot. A client returns the server's last answer. */
	UFUNCTION( BlueprintPure, Category = "Fuel" )
	bool HasSupplementalResource() const;

	/** Returns what is left of the current load of fuel, from 0 to 1. */
	UFUNCTION( BlueprintPure, Category = "Fuel" )
	float GetFuelAmount() const;
	/** Returns what is left of the current supplemental load, from 0 to 1. */
	UFUNCTION( BlueprintPure, Category = "Fuel" )
	float GetSupplementalAmount() const;

	/** Returns the cubic metres of the supplemental resource that are used per second at the present draw. */
	UFUNCTION( BlueprintPure, Category = "Fuel" )
	float GetSupplementalConsumptionRateCurrent() const;
	/** Returns the cubic metres per second that would be used at full capacity. */
	UFUNCTION( BlueprintPure, Category = "Fuel" )
	float GetSupplementalConsumptionRateMaximum() const { return GetPowerProductionCapacity() * mSupplementalToPowerRatio / 1000.f; }

	UFUNCTION( BlueprintPure, Category = "Fuel" )
	UKRInventoryComponent* GetFuelInventory() const { return mFuelInventory; }
	int32 GetFuelInventoryIndex() const { return mFuelInventoryIndex; }
	int32 GetSupplementalInventoryIndex() const { return mSupplementalInventoryIndex; }
	UFUNCTION( BlueprintPure, Category = "Fuel" )
	TSubclassOf<UKRItemDescriptor> GetCurrentFuelClass() const { return mCurrentFuelClass; }
	UFUNCTION( BlueprintPure, Category = "Fuel" )
	TSubclassOf<UKRItemDescriptor> GetSupplementalResourceClass() const { return mSupplementalResourceClass; }
	UFUNCTION( BlueprintPure, Category = "Fuel" )
	bool GetRequiresSupplementalResource() const { return mRequiresSupplementalResource; }

	/** Returns the fuels to show to a player: those of an available recipe, those of no recipe at all, and mFuelClassesInInventory, which it rebuilds. */
	UFUNCTION( BlueprintCallable, Category = "Fuel" )
	TArray<TSubclassOf<UKRItemDescriptor>> GetAvailableFuelClasses( UKRInventoryComponent* instigatorInventory );

protected:
	void Factory_StartPowerProduction_Implementation() override;
	void Factory_StopPowerProduction_Implementation() override;
	void Factory_TickPowerProduction_Implementation( float dt ) override;

	/** Takes the next load out of the fuel slot. Does nothing if the slot holds less than a load. Server only. */
	virtual void LoadFuel();
	/** Takes the next load out of the supplemental slot. Does nothing if the slot holds less than a load. Server only. */
	virtual void LoadSupplemental();
	/** Returns whether a new load may be started, regardless of what the fuel slot holds. Server only. */
	virtual bool CanLoadFuel() const { return true; }
	/** Returns whether the supplemental slot holds a whole load. Server only. */
	virtual bool CanLoadSupplemental() const { return HoldsLoad( mSupplementalInventoryIndex, mSupplementalLoadAmount ); }

	/** Accepts the fuels and the supplemental resource, in any slot. */
	bool FilterFuelClasses( TSubclassOf<UObject> object, int32 idx ) const;
	/** Returns the class of the items in a slot of the fuel inventory, or null if it is empty or does not exist. */
	TSubclassOf<UKRItemDescriptor> GetItemClassInSlot( int32 slot ) const;

	/** The fuels of old content. PostLoad moves them to mDefaultFuelClasses. */
	UPROPERTY()
	TArray<TSubclassOf<UKRItemDescriptor>> mFuelClasses;

	/** The accepted fuels: at least one, and either all solid or all fluid. */
	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	TArray<TSoftClassPtr<UKRItemDescriptor>> mDefaultFuelClasses;

	/** The accepted fuels, as the server resolved them in BeginPlay. */
	UPROPERTY( Replicated )
	TArray<TSubclassOf<UKRItemDescriptor>> mAvailableFuelClasses;

	/** The fuels that the last asking player carried and that mAvailableFuelClasses lacks. */
	UPROPERTY( Replicated )
	TArray<TSubclassOf<UKRItemDescriptor>> mFuelClassesInInventory;

	/** Whether the fuels are liquids or gases. Only the server knows it. */
	bool mFuelIsFluid = false;

	/** The items or fluid units of one load. */
	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	int32 mFuelLoadAmount = 1;

	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	bool mRequiresSupplementalResource = false;

	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	TSubclassOf<UKRItemDescriptor> mSupplementalResourceClass;

	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	int32 mSupplementalLoadAmount = 0;

	/** The supplemental units used for each megajoule burnt. */
	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	float mSupplementalToPowerRatio = 0.f;

	/** Whether the generator runs at its full capacity, whatever the demand. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	bool mIsFullBlast = false;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mFuelInventory;

	UPROPERTY()
	TArray<TObjectPtr<UKRFactoryConnectionComponent>> mCachedInputConnections;

	UPROPERTY()
	TArray<TObjectPtr<UKRPipeConnectionComponent>> mCachedPipeInputConnections;

	/** The slot of mFuelInventory that holds the fuel. It must not be negative. */
	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	int32 mFuelInventoryIndex = 0;

	/** The slot that holds the supplemental resource. It may be -1 only if none is required. */
	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	int32 mSupplementalInventoryIndex = 1;

	/** The megajoules left of the current load. */
	UPROPERTY( SaveGame )
	float mCurrentFuelAmount = 0.f;

	/** The units left of the current supplemental load. */
	UPROPERTY( SaveGame )
	float mCurrentSupplementalAmount = 0.f;

	/** What HasFuel returned at the end of the server's last tick. */
	UPROPERTY( SaveGame, Replicated )
	bool mHasFuelCached = false;

	/** What HasSupplementalResource returned at the end of the server's last tick. */
	UPROPERTY( SaveGame, Replicated )
	bool mHasSupplementalCached = false;

	/** The fuel of the current load, or of the last one. */
	UPROPERTY( SaveGame, Replicated )
	TSubclassOf<UKRItemDescriptor> mCurrentFuelClass;

private:
	// The steps of BeginPlay.
	void ResolveFuelClasses();
	void LayOutFuelInventory();
	void CacheInputs();

	void OfferCapacity( float megawatts );
	/** Takes up to wanted from amount, calls load whenever amount is used up, and returns what it took. */
	float Consume( float wanted, float& amount, FName amountName, TFunctionRef<void()> load );
	/** Returns whether the slot holds at least loadAmount items; false if loadAmount is not above 0. */
	bool HoldsLoad( int32 slot, int32 loadAmount ) const;

	void Factory_CollectFuel( float dt );
	void Factory_CollectSupplemental( float dt );
	/** Moves items from each conveyor input into the slot, until the input offers one that is not accepted or does not fit. */
	void Factory_GrabIntoSlot( int32 slot, TFunctionRef<bool( TSubclassOf<UKRItemDescriptor> )> accepts );
	/** Pulls as much of the fluid as the slot has room for. A pipe with another fluid gives nothing. */
	void Factory_PullIntoSlot( float dt, UKRPipeConnectionComponent& input, int32 slot, TSubclassOf<UKRItemDescriptor> fluid );
};
