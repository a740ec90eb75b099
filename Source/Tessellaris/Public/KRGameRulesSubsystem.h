#pragma once

#include "KRSubsystem.h"
#include "Misc/Variant.h"
#include "Save/KRSaveInterface.h"
#include "KRGameRulesSubsystem.generated.h"

class AKRGameState;
class IKROptionInterface;
class UKRGameRulesRemoteCallObject;

/**
 * The server's values of the rules that can be switched both on and off.
 *
 * A client changes its own copy of a rule before the server has agreed. If another player undoes that change before the server next replicates, the
 * rule's property looks unchanged and is not sent, so the first client would keep its value for ever. This structure changes with every request.
 */
USTRUCT()
struct FKRConfirmedGameRules
{
	GENERATED_BODY()

	UPROPERTY()
	uint32 NumChanges = 0;

	UPROPERTY()
	bool UnlockInstantAltRecipes = false;

	UPROPERTY()
	bool DisableArachnidCreatures = false;

	UPROPERTY()
	bool NoUnlockCost = false;

	UPROPERTY()
	bool NoPower = false;
};

/**
 * Holds the rules that apply to the whole world, and carries them out. Game thread only.
 *
 * Players see and change the rules as options of the advanced game settings. A world reads those options once, at its first start. From then on the
 * saved rules count: they are pushed into the options, and a change of an option calls the rule's setter.
 */
UCLASS()
class TESSELLARIS_API AKRGameRulesSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRGameRulesSubsystem();

	static AKRGameRulesSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRGameRulesSubsystem* Get( const UObject* worldContext );

	void BeginPlay() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void PreReplication( IRepChangedPropertyTracker& ChangedPropertyTracker ) override;

	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	AKRGameState* GetGameState() const;

	/** Returns the tier in which the session was started; 0 if none was given. Known on the server only. */
	int32 GetStartingTier() const { return mStartingTier; }

	bool GetNoUnlockCost() const { return mNoUnlockCost; }

	// --- Setters. Each records its rule, carries it out on the server or sends it there from a client, and pushes it into the options ---

	void SetNoUnlockCost( bool enabled );
	void SetNoPower( bool enabled );
	/** Switching this rule off locks nothing again. */
	void UnlockInstantAltRecipes( bool enabled );
	void SetArachnidCreaturesDisabled( bool disabled );
	/** Moves to the phase with this index, if there is one and it is later than the current phase. */
	void SetGamePhase( int32 gamePhase );

	// These three rules cannot be taken back. They are carried out again at every load, for the content that has been added since the save.
	void UnlockAllMileStoneSchematics();
	void UnlockAllResearchSchematics();
	void UnlockAllResourceSinkSchematics();

	/** Appends a line for each rule. */
	void GetDebugOverlayData( TArray<FString>& out_debugOverlayData ) const;

private:
	/** Starts the rules on the server, as soon as the schematic manager has begun play. */
	void SetupGameRules();
	/** Reads the rules from the options, once in the life of a world. Without creative mode, all rules stay off. */
	void InitializeGameRules();
	void ApplyStartingTier();
	void UnlockPreviouslyUnlockedContent();

	/** Subscribes the setters to the options. */
	void SetupBindings();
	/** Calls onChange when the option gets a value other than the one that getRule returns. */
	template<class T> void BindRule( const TCHAR* key, TFunction<T()> getRule, TFunction<void( T )> onChange );

	// Both pushes do nothing until the rules have been initialized.
	void PushGameRuleToAdvancedGameSettings( const FString& key, FVariant value );
	void PushGameRulesToAdvancedGameSettings();
	/** Pushes a rule that can be switched both on and off. The server also confirms its value to the clients. */
	void PushSwitchedRule( const TCHAR* key, bool value );

	IKROptionInterface& GetOptions() const;
	/** Returns the object through which a client sends its changes. Returns null on the server. */
	UKRGameRulesRemoteCallObject* GetRemoteCallsOfClient() const;
	bool GetNoPower() const;
	/** Returns the index of the current game phase, or -1 if it is not known. */
	int32 GetGamePhaseIndex() const;

	UFUNCTION()
	void OnRep_GameRules();
	UFUNCTION()
	void OnRep_NoUnlockCost();
	UFUNCTION()
	void OnRep_ConfirmedRules();

	UPROPERTY( SaveGame )
	int32 mStartingTier = 0;

	/** Whether the rules have been read from the options. */
	UPROPERTY( SaveGame, Replicated )
	uint8 mHasInitialized : 1;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_GameRules )
	uint8 mUnlockInstantAltRecipes : 1;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_GameRules )
	uint8 mUnlockAllMilestoneSchematics : 1;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_GameRules )
	uint8 mUnlockAllResourceSinkSchematics : 1;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_GameRules )
	uint8 mUnlockAllResearchSchematics : 1;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_GameRules )
	uint8 mDisableArachnidCreatures : 1;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_NoUnlockCost )
	uint8 mNoUnlockCost : 1;

	UPROPERTY( ReplicatedUsing=OnRep_ConfirmedRules )
	FKRConfirmedGameRules mConfirmedRules;
};
