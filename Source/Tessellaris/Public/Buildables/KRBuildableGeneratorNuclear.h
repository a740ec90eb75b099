#pragma once

#include "Buildables/KRBuildableGeneratorFuel.h"
#include "KRBuildableGeneratorNuclear.generated.h"

/** Why a nuclear generator cannot go on. */
UENUM( BlueprintType )
enum class EGeneratorNuclearWarning : uint8
{
	GNW_None,
	GNW_WasteFull,
	GNW_MissmatchBetweenInputAndWaste // The waste slot holds something other than the waste that is due next.
};

/** A fuel generator that leaves waste. The waste of a load comes item by item as it burns, and all of it must be stored before the next load. */
UCLASS()
class TESSELLARIS_API AKRBuildableGeneratorNuclear : public AKRBuildableGeneratorFuel
{
	GENERATED_BODY()

public:
	AKRBuildableGeneratorNuclear();

	void GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const override;
	void BeginPlay() override;
	void Factory_Tick( float dt ) override;
	bool CanStartPowerProduction_Implementation() const override { return Super::CanStartPowerProduction_Implementation() && !IsWasteFull(); }

	UFUNCTION( BlueprintPure, Category = "Nuclear" )
	UKRInventoryComponent* GetWasteInventory() const { return mOutputInventory; }
	UFUNCTION( BlueprintPure, Category = "Nuclear" )
	EGeneratorNuclearWarning GetCurrentGeneratorNuclearWarning() const { return mCurrentGeneratorNuclearWarning; }

	/** Returns whether the waste slot holds items and has no room for one more of them. */
	bool IsWasteFull() const;
	/** Returns whether one waste item of the fuel in the fuel slot could be stored; true if there is no such waste. */
	bool CanFitWasteOfNextFuelClass() const;
	/** Stores one waste item if the load has burnt far enough for it and there is room. */
	void TryProduceWaste();

protected:
	void LoadFuel() override;
	bool CanLoadFuel() const override;

	/** Holds the waste in its only slot. */
	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mOutputInventory;

	/** The waste items that the current load still owes. */
	UPROPERTY( SaveGame )
	int32 mWasteLeftFromCurrentFuel = 0;

	UPROPERTY()
	EGeneratorNuclearWarning mCurrentGeneratorNuclearWarning = EGeneratorNuclearWarning::GNW_None;

private:
	EGeneratorNuclearWarning FindWarning() const;
	/** Returns whether one waste item of the fuel could be stored; true if the fuel leaves none. */
	bool CanFitWasteOf( TSubclassOf<UKRItemDescriptor> fuel ) const;
	/** Returns whether the next waste item of the current load could be stored; true if none is owed. */
	bool CanFitOwedWaste() const;
};
