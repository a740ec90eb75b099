#pragma once

#include "Engine/TimerHandle.h"
#include "KRSubsystem.h"
#include "Progression/KRSchematic.h"
#include "Save/KRSaveInterface.h"
#include "Settings/KROptionTypes.h"
#include "KRSchematicManager.generated.h"

class AKRCharacterPlayer;
class AKRSchematicManager;
class APlayerController;
class UKRRecipe;
struct FAssetData;

UENUM( BlueprintType )
enum class ETechTierState : uint8
{
	ETTS_Locked,
	ETTS_Available,
	ETTS_FullyPurchased,
};

/** The items that have been paid towards one schematic. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSchematicCost
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Schematic" )
	TSubclassOf<UKRSchematic> Schematic;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Schematic" )
	TArray<FItemAmount> ItemCost;
};

/** The schematics that a menu lists under one sub-category. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSchematicSubCategoryData
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Schematic" )
	TSubclassOf<UKRSchematicCategory> SchematicSubCategory;

	UPROPERTY( BlueprintReadOnly, Category = "Schematic" )
	TArray<TSubclassOf<UKRSchematic>> Schematics;
};

/** The sub-categories that a menu lists under one category. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSchematicCategoryData
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Schematic" )
	TSubclassOf<UKRSchematicCategory> SchematicCategory;

	UPROPERTY( BlueprintReadOnly, Category = "Schematic" )
	TArray<FSchematicSubCategoryData> SchematicSubCategoryData;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKRSchematicEvent, TSubclassOf<UKRSchematic>, schematic );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKRPaidOffOnSchematic, AKRSchematicManager*, schematicManager );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FKRSchematicPurchasedBy, TSubclassOf<UKRSchematic>, schematic, AKRCharacterPlayer*, purchaseInstigator );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(
	FKRSchematicsPurchasedBy, const TArray<TSubclassOf<UKRSchematic>>&, schematics, AKRCharacterPlayer*, purchaseInstigator );
DECLARE_MULTICAST_DELEGATE_OneParam( FKRSchematicsPopulated, const TArray<TSubclassOf<UKRSchematic>>& );

/**
 * Holds the world's progress in schematics: what is purchased, what is partly paid, the active milestone, and when the ship returns.
 *
 * Every grant goes through GiveAccessToSchematics on the server; the unlock subsystem listens and applies the rewards. Clients follow the replicated
 * lists and get the same broadcasts for each schematic. Game thread only.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRSchematicManager : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRSchematicManager();

	static AKRSchematicManager* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRSchematicManager* Get( const UObject* worldContext );

	void PreInitializeComponents() override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float dt ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// --- Granting. Server only ---

	/** Grants each schematic that WouldGrantSchematic accepts, and skips the others. */
	UFUNCTION( BlueprintCallable, Category = "Schematic" )
	void GiveAccessToSchematics( const TArray<TSubclassOf<UKRSchematic>>& schematicClasses, AKRCharacterPlayer* accessInstigator, bool blockTelemetry = false,
		bool bBypassAccessChecks = false );
	UFUNCTION( BlueprintCallable, Category = "Schematic" )
	void GiveAccessToSchematic(
		TSubclassOf<UKRSchematic> schematicClass, AKRCharacterPlayer* accessInstigator, bool blockTelemetry = false, bool bBypassAccessChecks = false );

	/**
	 * Returns whether a grant would succeed now. It fails, with a warning, for a schematic that is already owned or that is player-specific and lacks
	 * a player. It fails silently above the tier limit and, unless the access checks are bypassed, when CanGiveAccessToSchematic is false.
	 */
	bool WouldGrantSchematic( TSubclassOf<UKRSchematic> schematicClass, const AKRCharacterPlayer* accessInstigator, bool bBypassAccessChecks = false ) const;
	/**
	 * Returns whether a player would get each schematic of an order, which are granted one after the other. So one that an earlier one includes is refused,
	 * and one that depends on an earlier one is not.
	 */
	bool WouldGrantWholeOrder( const TArray<TSubclassOf<UKRSchematic>>& schematicClasses, const AKRCharacterPlayer& buyer );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	bool CanGiveAccessToSchematic( TSubclassOf<UKRSchematic> schematicClass ) const;
	/** Returns whether the world owns the schematic or, for a player-specific one and a given controller, whether that player does. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	bool IsSchematicPurchased( TSubclassOf<UKRSchematic> schematicClass, APlayerController* owningPlayerController = nullptr ) const;

	/** Grants every schematic of the type that is not player-specific, without messages or telemetry. */
	void UnlockAllSchematicsOfType( ESchematicType type, bool checkDependencies );
	/** Grants every milestone below the tier, without messages or telemetry. */
	void UnlockSchematicsUpToTier( int32 tier );
	/** Forgets the purchases of and payments towards schematics of the type. Their unlocks stay in effect. */
	void ResetSchematicsOfType( ESchematicType type );
	/** Does nothing: the cheats grant schematics by type. */
	void Cheat_GiveAllSchematics() {}

	// --- Paying ---

	/** Records a payment, also one above the price. The caller must have taken the items. Returns whether anything was recorded. */
	UFUNCTION( BlueprintCallable, Category = "Schematic" )
	bool PayOffOnSchematic( TSubclassOf<UKRSchematic> schematic, const TArray<FItemAmount>& amount );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	TArray<FItemAmount> GetCostFor( TSubclassOf<UKRSchematic> schematic ) const { return UKRSchematic::GetCost( schematic ); }
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	TArray<FItemAmount> GetPaidOffCostFor( TSubclassOf<UKRSchematic> schematic ) const;
	/** Returns the price less the payments. An amount is negative where too much was paid. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	TArray<FItemAmount> GetRemainingCostFor( TSubclassOf<UKRSchematic> schematic ) const;
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	bool IsSchematicPaidOff( TSubclassOf<UKRSchematic> schematic ) const;
	/** Returns what has been paid, or null. */
	const FSchematicCost* FindSchematicPayOff( TSubclassOf<UKRSchematic> schematic ) const;
	FSchematicCost* FindSchematicPayOff( TSubclassOf<UKRSchematic> schematic )
	{
		return const_cast<FSchematicCost*>( AsConst( *this ).FindSchematicPayOff( schematic ) );
	}
	void RemoveSchematicPayOff( TSubclassOf<UKRSchematic> schematic );

	// --- The active milestone and the ship ---

	/** Chooses the milestone that the players pay for; null chooses none. Returns whether the choice changed. */
	UFUNCTION( BlueprintCallable, Category = "Schematic" )
	bool SetActiveSchematic( TSubclassOf<UKRSchematic> newActiveSchematic );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	bool CanSetAsActiveSchematic( TSubclassOf<UKRSchematic> inSchematic ) const;
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	TSubclassOf<UKRSchematic> GetActiveSchematic() const { return mActiveSchematic; }
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	TSubclassOf<UKRSchematic> GetLastActiveSchematic() const { return mLastActiveSchematic; }

	/** Sends the ship away and grants the active schematic at once, if that is paid off and can be granted. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Schematic" )
	void LaunchShip( AKRCharacterPlayer* accessInstigator );
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	bool IsShipAtTradingPost() const;
	/** Returns the seconds until the ship returns; negative once it is back. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	float GetTimeUntilShipReturn() const;

	// --- Queries, in KRSchematicManager_Queries.cpp. They see only the purchases of the whole world ---

	// These append to out_schematics.
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	void GetAllSchematics( TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const { out_schematics.Append( mAllSchematics ); }
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	void GetAllSchematicsOfType( ESchematicType type, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const;
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	void GetAllSchematicsOfTypeFilteredOnDependency( ESchematicType type, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const;
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	void GetAllVisibleSchematicsOfType( ESchematicType type, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const;
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	void GetAllPurchasedSchematics( TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const { out_schematics.Append( mPurchasedSchematics ); }
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	void GetPurchasedSchematicsOfTypes( const TArray<ESchematicType>& types, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const;

	// These replace what out_schematics holds. A schematic is available when access to it is allowed and its dependencies are met.
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	void GetAvailableSchematicsOfTypes( const TArray<ESchematicType>& types, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const;
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	void GetAvailableNonPurchasedSchematicsOfTypes( const TArray<ESchematicType>& types, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const;
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	void GetHubSchematicsForTier( int32 tier, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const;

	/** Merges the schematics of the type that are not hidden into out_categoryData, and sorts every level of it by menu priority. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	void GetVisibleSchematicCategoryData( ESchematicType schematicType, TArray<FSchematicCategoryData>& out_categoryData ) const;

	/** Returns the state of a tier. A tier above 0 is locked until the tutorial is completed and the game phase includes the tier. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	ETechTierState GetTechTierState( int32 tier ) const;
	/** Returns the highest tier that has a tutorial step or a milestone. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	int32 GetHighestAvailableTechTier() const;
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	int32 GetMaxAllowedTechTier() const { return mMaxAllowedTechTier; }
	/** Returns the tier limit that the configured manager class is authored with. */
	static int32 GetDefaultMaxAllowedTechTier();

	/** Reads a schematic's asset tag without loading it. For a missing or unknown value, the result equals no enumerator. */
	static EIncludeInBuilds GetIncludedInBuild( const FAssetData& assetData );
	/** Reads a schematic's asset tag without loading it; 0 if the tag is missing. */
	static int32 GetTechTier( const FAssetData& assetData );

	/** Returns the last recipe of any schematic that builds exactly the actor's class, or null. For buildings of saves that did not record it. */
	TSubclassOf<UKRRecipe> FixupSave_FindBuiltByRecipe( const AActor* actor ) const;
	void Debug_DumpStateToLog() const;
	/** Returns every recipe that a schematic unlocks, each once. */
	TArray<TSubclassOf<UKRRecipe>> Debug_GetAllRecipes() const;

	// --- Events ---

	/** Broadcast for each schematic that is granted. */
	UPROPERTY( BlueprintAssignable, Category = "Schematic" )
	FKRSchematicEvent PurchasedSchematicDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Schematic" )
	FKRPaidOffOnSchematic PaidOffOnSchematicDelegate;

	/** Broadcast for each schematic that is granted. Clients know the instigator only of their own player-specific purchases. */
	UPROPERTY( BlueprintAssignable, Category = "Schematic" )
	FKRSchematicPurchasedBy PurchasedSchematicInstigatorDelegate;

	/** Broadcast once for each call of GiveAccessToSchematics with what it granted, even if that is nothing. */
	UPROPERTY( BlueprintAssignable, Category = "Schematic" )
	FKRSchematicsPurchasedBy PurchasedSchematicsInstigatorDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Schematic" )
	FKRSchematicEvent mOnActiveSchematicChanged;

	FKRSchematicsPopulated mOnSchematicsPopulated;

protected:
	/** Called on every machine, once for each return of the ship. */
	UFUNCTION( BlueprintImplementableEvent )
	void OnShipReturned();

	UPROPERTY( Transient )
	TArray<TSubclassOf<UKRSchematic>> mAllSchematics;

	/** Only carried in saves. */
	UPROPERTY( SaveGame )
	TArray<TSubclassOf<UKRSchematic>> mAvailableSchematics;

	/** The purchases of the whole world. A content class may list schematics that are purchased from the start. */
	UPROPERTY( EditDefaultsOnly, Category = "Schematic", SaveGame, ReplicatedUsing=OnRep_PurchasedSchematic )
	TArray<TSubclassOf<UKRSchematic>> mPurchasedSchematics;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_PaidOffOnSchematic )
	TArray<FSchematicCost> mPaidOffSchematic;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_ActiveSchematic )
	TSubclassOf<UKRSchematic> mActiveSchematic;

	/** The last schematic that was active. It stays when the active one is cleared. */
	UPROPERTY( SaveGame )
	TSubclassOf<UKRSchematic> mLastActiveSchematic;

	/** The server world time at which the ship returns; negative if it has not left. */
	UPROPERTY( Replicated )
	float mShipLandTimeStamp = -1.f;

	/** The seconds until the ship returns, as of the last save. */
	UPROPERTY( SaveGame )
	float mShipLandTimeStampSave = 0.f;

	FTimerHandle mUnlockAlternatesTimerHandle;
	FTimerHandle mUnlockResourceSinkSchematicsTimerHandle;

	/** Whether mMaxAllowedTechTier is authored. Otherwise it becomes the highest tier of all schematics. */
	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	bool mHasTechTierLimit = false;

	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	int32 mMaxAllowedTechTier = 6;

	/** Where the ship was in the last tick. */
	bool mIsShipAtTradingPost = true;

private:
	void PopulateSchematicsLists();
	int32 FindHighestAvailableTechTier() const;
	/** Records the tutorial's schematics as purchased, without broadcasts, if the tutorial is completed or skipped. */
	void PurchaseSkippedTutorial();
	/** Restores the effects of the purchases that a world starts with. */
	void ApplyPurchasedUnlocks();

	/** Adds a schematic to the purchases of the world, with all that it would unlock. */
	void RecordPlannedGrant( TSubclassOf<UKRSchematic> schematicClass );
	/** Records and broadcasts one grant that WouldGrantSchematic has accepted. */
	void GrantSchematic( TSubclassOf<UKRSchematic> schematicClass, AKRCharacterPlayer* accessInstigator );
	/** Sends the telemetry and the gameplay event of a grant. */
	void ReportGrant( TSubclassOf<UKRSchematic> schematicClass );
	/** Grants, one by one and without messages or telemetry, the schematics of the type that are not purchased and pass the filter. */
	void GrantSilently( ESchematicType type, TFunctionRef<bool( TSubclassOf<UKRSchematic> )> filter );
	/** Schedules one sweep over the schematics of the type for the next tick, if the game rule is on. */
	void TryUnlockNewSchematicsOfType( const FString& gameRuleName, FTimerHandle& timerHandle, ESchematicType type );
	void Internal_TryUnlockNewSchematicsOfType( ESchematicType type );
	double GetServerTime() const;

	UFUNCTION()
	void SubmitMilestoneTelemetry( TSubclassOf<UKRSchematic> activeSchematic );
	void SubmitUnlockSchematicTelemetry( TSubclassOf<UKRSchematic> schematic ) const;

	UFUNCTION( NetMulticast, Reliable )
	void Multicast_OnShipReturned();

	UFUNCTION()
	void OnRep_PurchasedSchematic( const TArray<TSubclassOf<UKRSchematic>>& lastPurchasedSchematics );
	UFUNCTION()
	void OnRep_PaidOffOnSchematic();
	UFUNCTION()
	void OnRep_ActiveSchematic();
};
