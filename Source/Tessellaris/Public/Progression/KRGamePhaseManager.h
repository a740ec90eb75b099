#pragma once

#include "HAL/CriticalSection.h"
#include "KRSubsystem.h"
#include "Progression/KRGamePhase.h"
#include "Save/KRSaveInterface.h"
#include "KRGamePhaseManager.generated.h"

class UKRSchematic;

/** The cost of one phase, as older saves store it. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPhaseCost
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Game Phase", SaveGame )
	EGamePhase GamePhase = EGamePhase::EGP_EarlyGame;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Game Phase", SaveGame )
	TArray<FItemAmount> Cost;
};

/** How much of one item the target phase costs, and how much of that is still to be paid. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FRemainingPhaseCost
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Game Phase" )
	TSubclassOf<UKRItemDescriptor> ItemClass;

	UPROPERTY( BlueprintReadOnly, Category = "Game Phase" )
	int32 TotalCost = 0;

	UPROPERTY( BlueprintReadOnly, Category = "Game Phase" )
	int32 RemainingCost = 0;
};

/** One value that the launch sequence of the project assembly remembers. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FProjectAssemblyLaunchSequenceValue
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Game Phase" )
	uint8 Key = 0;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Game Phase" )
	int32 Value = 0;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Game Phase" )
	bool IsCompleted = false;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnPayOffOnGamePhase, FRemainingPhaseCost, remainingCost );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnGamePhaseChanged, EGamePhase, gamePhase );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnGamePhaseUpdated, UKRGamePhase*, gamePhase );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FKROnGameCompleted );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnLaunchSequenceValuesUpdated, const TArray<FProjectAssemblyLaunchSequenceValue>&, values );

/**
 * Holds the current game phase, the target phase that follows it, and what has been paid towards the target.
 *
 * The phase only moves forward, on the server. PayOffOnTargetGamePhase may be called from the factory tick; all that changes anything else is for the
 * game thread.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRGamePhaseManager : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	static AKRGamePhaseManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRGamePhaseManager* Get( const UObject* worldContext );

	void PostInitializeComponents() override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	UKRGamePhase* GetCurrentGamePhase() const { return mCurrentGamePhase; }
	/** Returns the phase that the players pay for; null in the last phase. */
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	UKRGamePhase* GetTargetGamePhase() const { return mTargetGamePhase; }
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	EGamePhase GetGamePhase() const { return ToGamePhaseEnum( mCurrentGamePhase ); }
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	bool GetGameIsCompleted() const { return mIsGameCompleted; }
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	bool IsLastGamePhaseReached() const { return !mTargetGamePhase && IsInLastCachedPhase(); }

	// --- Moving on. Server only ---

	/** Moves to a later phase and forgets the payments. Returns false, and changes nothing, for any other phase. */
	bool UpdateCurrentGamePhase( UKRGamePhase* phase );
	bool SetGamePhaseFromGamePhaseIndex( int32 index );
	/** Moves to the first phase that includes the tier, if that is a later one. */
	void SetGamePhaseForTier( int32 tier ) { UpdateCurrentGamePhase( GetGamePhaseFromTechTier( tier ) ); }
	/** Moves to the last phase, without messages. */
	void UnlockAllGamePhases();
	/** Returns to the first phase, if there are at least three. The game stays completed if it was. */
	void ResetGamePhase();
	/** Marks the game as completed for good, and moves to the last phase. */
	UFUNCTION( BlueprintCallable, Category = "Game Phase" )
	void SetGameIsCompleted();
	/** Returns whether there is a target phase and it is fully paid. */
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	bool ReadyToGoToNextGamePhase() const;
	void GoToNextGamePhase();

	// --- Costs ---

	/** Credits as much of the amount as the target phase still needs, and returns that much. The rule that removes unlock costs does not apply. */
	UFUNCTION( BlueprintCallable, Category = "Game Phase" )
	int32 PayOffOnTargetGamePhase( const FItemAmount& payOff );
	/** Appends the full costs of a phase; nothing under the rule that removes unlock costs. */
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	void GetBaseCostForGamePhase( EGamePhase gamePhase, TArray<FItemAmount>& out_cost ) const;
	/** Like GetBaseCostForGamePhase, less the payments. While another phase is the target, appends the full costs of the target instead. */
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	void GetCostForGamePhase( EGamePhase gamePhase, TArray<FItemAmount>& out_cost ) const;
	/** Appends an entry for each cost of the target phase. */
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	void GetRemainingPhaseCosts( TArray<FRemainingPhaseCost>& out_costs ) const;

	// --- Lookups. Each finds the first phase that matches, and answers null, EGP_NA, -1 or 0 if none does ---

	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	int32 GetGamePhaseIndexFromGamePhase( const UKRGamePhase* phase ) const;
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	UKRGamePhase* GetGamePhaseFromTechTier( int32 tier ) const;
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	EGamePhase GetGamePhaseForTechTier( int32 tier ) const { return ToGamePhaseEnum( GetGamePhaseFromTechTier( tier ) ); }
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	UKRGamePhase* GetGamePhaseFromSchematic( TSubclassOf<UKRSchematic> schematic ) const;
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	EGamePhase GetGamePhaseForSchematic( TSubclassOf<UKRSchematic> schematic ) const;
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	UKRGamePhase* GetGamePhaseFromGamePhaseEnum( EGamePhase gamePhase ) const;
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	FText GetGamePhaseName( EGamePhase gamePhase ) const;
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	int32 GetLastTechTierForGamePhase( EGamePhase gamePhase ) const;
	/** Returns the phases from the current one on; all of them without a manager or a current phase. */
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	static TArray<UKRGamePhase*> GetCurrentAndRemainingGamePhases( UObject* worldContext );

	/** Stores the value under its key, in place of an earlier one. Server only. */
	void StoreProjectAssemblyLaunchSequenceValue( const FProjectAssemblyLaunchSequenceValue& value );
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	bool GetProjectAssemblyLaunchSequenceValue( uint8 key, FProjectAssemblyLaunchSequenceValue& out_value ) const;

	void Debug_DumpStateToLog() const;

	UPROPERTY( BlueprintAssignable, Category = "Game Phase" )
	FKROnPayOffOnGamePhase mOnPayOffOnGamePhase;

	/** Broadcast on the server only. */
	UPROPERTY( BlueprintAssignable, Category = "Game Phase" )
	FKROnGamePhaseChanged mOnGamePhaseChanged;

	UPROPERTY( BlueprintAssignable, Category = "Game Phase" )
	FKROnGamePhaseUpdated mOnCurrentGamePhaseUpdated;

	UPROPERTY( BlueprintAssignable, Category = "Game Phase" )
	FKROnGamePhaseUpdated mOnTargetGamePhaseUpdated;

	/** Not broadcast for a game that is completed before the manager begins play. */
	UPROPERTY( BlueprintAssignable, Category = "Game Phase" )
	FKROnGameCompleted mOnGameCompleted;

	/** Broadcast on clients only. */
	UPROPERTY( BlueprintAssignable, Category = "Game Phase" )
	FKROnLaunchSequenceValuesUpdated mOnProjectAssemblyLaunchSequenceValuesUpdated;

protected:
	/** The phase of an older save. It is converted by the load, and EGP_NA from then on. */
	UPROPERTY( SaveGame )
	EGamePhase mGamePhase = EGamePhase::EGP_NA;

	/** For older saves: the class default holds the full cost of each phase, and the save holds what remained to be paid. */
	UPROPERTY( EditDefaultsOnly, Category = "Game Phase", SaveGame )
	TArray<FPhaseCost> mGamePhaseCosts;

private:
	static EGamePhase ToGamePhaseEnum( const UKRGamePhase* phase ) { return phase ? phase->mGamePhase : EGamePhase::EGP_NA; }
	bool IsInLastCachedPhase() const { return !mCachedGamePhases.IsEmpty() && mCurrentGamePhase == mCachedGamePhases.Last(); }
	UKRGamePhase* FindPhaseAfterCurrent() const;
	/** Makes the phase the current one, whether it is later or not, and broadcasts the change. */
	void EnterGamePhase( UKRGamePhase* phase );
	void ConvertLegacyGamePhase();

	UFUNCTION()
	void SubmitGamePhaseTelemetry( UKRGamePhase* phase );

	UFUNCTION()
	void OnRep_CurrentGamePhase();
	UFUNCTION()
	void OnRep_TargetGamePhase();
	UFUNCTION()
	void OnRep_TargetGamePhasePaidOffCosts( const TArray<FItemAmount>& previous );
	UFUNCTION()
	void OnRep_IsGameCompleted();
	UFUNCTION()
	void OnRep_ProjectAssemblyLaunchSequenceValues();

	/** All phases, in order. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRGamePhase>> mCachedGamePhases;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_CurrentGamePhase )
	TObjectPtr<UKRGamePhase> mCurrentGamePhase;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_TargetGamePhase )
	TObjectPtr<UKRGamePhase> mTargetGamePhase;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_TargetGamePhasePaidOffCosts )
	TArray<FItemAmount> mTargetGamePhasePaidOffCosts;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_ProjectAssemblyLaunchSequenceValues )
	TArray<FProjectAssemblyLaunchSequenceValue> mPALaunchSequenceValues;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_IsGameCompleted )
	bool mIsGameCompleted = false;

	/** Guards the payments while the factory tick runs, in case a world has more than one elevator. */
	FCriticalSection mPayOffLock;
};
