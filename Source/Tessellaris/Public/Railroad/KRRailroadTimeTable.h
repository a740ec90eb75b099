#pragma once

#include "GameFramework/Info.h"
#include "Save/KRSaveInterface.h"
#include "Templates/SubclassOf.h"
#include "KRRailroadTimeTable.generated.h"

class AKRTrainStationIdentifier;
class UKRItemDescriptor;

/** What a train waits for while it is docked. */
UENUM( BlueprintType )
enum class ETrainDockingDefinition : uint8
{
	TDD_LoadUnloadOnce,
	TDD_FullyLoadUnload,
};

/** How long a train stays at a stop, and what is transferred there. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FTrainDockingRuleSet
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Docking" )
	ETrainDockingDefinition DockingDefinition = ETrainDockingDefinition::TDD_LoadUnloadOnce;

	/** In seconds. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Docking" )
	float DockForDuration = 15.f;

	/** Whether the train waits for both the duration and the docking definition, and not for either of them. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Docking" )
	bool IsDurationAndRule = false;

	/** Whether the train may leave before it is full or empty if the filters let nothing more through. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Docking" )
	bool IgnoreFullLoadUnloadIfTransferBlockedByFilters = false;

	/** The items that are loaded; empty for all. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Docking" )
	TArray<TSubclassOf<UKRItemDescriptor>> LoadFilterDescriptors;

	/** The items that are unloaded; empty for all. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Docking" )
	TArray<TSubclassOf<UKRItemDescriptor>> UnloadFilterDescriptors;
};

/** A station that a train calls at, and what it does there. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FTimeTableStop
{
	GENERATED_BODY()

	/** Null, or being destroyed, if the station has been removed since. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Time Table" )
	TObjectPtr<AKRTrainStationIdentifier> Station;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Time Table" )
	FTrainDockingRuleSet DockingRuleSet;
};

/** The stations that a self-driving train calls at, in order and then again from the first. Changes are made on the server and replicate to everyone. */
UCLASS()
class TESSELLARIS_API AKRRailroadTimeTable : public AInfo, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRRailroadTimeTable();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// IKRSaveInterface
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override {}
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Inserts a stop before the one at index, or at the end. The current stop keeps its index. Returns false for a wrong index and when the list is full. */
	UFUNCTION( BlueprintCallable, Category = "Time Table" )
	bool AddStop( int32 index, const FTimeTableStop& stop );

	/** Removes a stop. The current stop keeps its index, so it may end up one past the last stop; the train then reports that its next stop is invalid. */
	UFUNCTION( BlueprintCallable, Category = "Time Table" )
	void RemoveStop( int32 index );

	UFUNCTION( BlueprintCallable, Category = "Time Table" )
	void GetStops( TArray<FTimeTableStop>& out_stops ) const { out_stops = mStops; }

	/** Replaces all stops. A current stop beyond the end becomes the last one. Returns false on a client and for a list that is too long. */
	UFUNCTION( BlueprintCallable, Category = "Time Table" )
	bool SetStops( const TArray<FTimeTableStop>& stops );

	/** Returns whether the stop exists and its station stands. */
	UFUNCTION( BlueprintPure, Category = "Time Table" )
	bool IsValidStop( int32 index ) const;

	/** Returns a stop without a station for a wrong index. */
	UFUNCTION( BlueprintPure, Category = "Time Table" )
	FTimeTableStop GetStop( int32 index ) const { return mStops.IsValidIndex( index ) ? mStops[ index ] : FTimeTableStop(); }

	/** Gives the default rule set for a wrong index. */
	UFUNCTION( BlueprintPure, Category = "Time Table" )
	void GetDockingRuleSetForStop( int32 index, FTrainDockingRuleSet& out_ruleSet ) const { out_ruleSet = GetStop( index ).DockingRuleSet; }

	/** Sends the train to another stop. A wrong index is logged, and the nearest right one is taken. */
	UFUNCTION( BlueprintCallable, Category = "Time Table" )
	void SetCurrentStop( int32 index );

	/** Moves on to the next stop, and from the last to the first. */
	UFUNCTION( BlueprintCallable, Category = "Time Table" )
	void IncrementCurrentStop();

	/** Returns the index of the stop that the train is heading for. */
	UFUNCTION( BlueprintPure, Category = "Time Table" )
	int32 GetCurrentStop() const { return mCurrentStop; }
	UFUNCTION( BlueprintPure, Category = "Time Table" )
	int32 GetNumStops() const { return mStops.Num(); }
	UFUNCTION( BlueprintPure, Category = "Time Table" )
	int32 GetMaxNumStops() const { return mMaxNumStops; }

	/**
	 * Removes the stops whose station is gone. The train keeps heading for the same stop, or for the one that followed it; after the last stop it starts
	 * again with the first.
	 */
	UFUNCTION( BlueprintCallable, Category = "Time Table" )
	void PurgeInvalidStops();

private:
	UPROPERTY( EditDefaultsOnly, Category = "Time Table" )
	int32 mMaxNumStops = 100;

	UPROPERTY( SaveGame, Replicated )
	TArray<FTimeTableStop> mStops;

	UPROPERTY( SaveGame, Replicated )
	int32 mCurrentStop = 0;
};
