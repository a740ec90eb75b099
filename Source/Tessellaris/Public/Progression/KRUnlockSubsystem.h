#pragma once

#include "Engine/DeveloperSettings.h"
#include "KRSubsystem.h"
#include "Map/KRScannableTypes.h"
#include "Misc/DateTime.h"
#include "Player/KREmote.h"
#include "Player/KRPlayerCustomizationDesc.h"
#include "Progression/KRSchematic.h"
#include "Resources/KRTapeData.h"
#include "Save/KRSaveInterface.h"
#include "KRUnlockSubsystem.generated.h"

class AKRCharacterPlayer;
class AKRPlayerController;
class UKRRecipe;

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FKROnUnlocked );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnSlotsUnlocked, int32, numAdditionalSlots );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnTapeUnlocked, TSubclassOf<UKRTapeData>, tape );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnPlayerCustomizationUnlocked, TSubclassOf<UKRPlayerCustomizationDesc>, customization );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnScannableUnlocked, TSubclassOf<UKRItemDescriptor>, itemDescriptor );

/** A player who has earned the checkmark beside the name, and the local time at which that happened. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRCheckmarkUnlockData
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Unlocks" )
	FString PlayerName;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Unlocks" )
	FDateTime UnlockTime;
};

/** Project settings for unlocks. */
UCLASS( config=Game, defaultconfig )
class TESSELLARIS_API UKRUnlockSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Loads and returns the schematic whose purchase earns the checkmark, or returns null. */
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	static TSubclassOf<UKRSchematic> GetCheckmarkSchematicClass();
	/** Returns whether the schematic is the checkmark schematic or derives from it. */
	static bool IsCheckmarkSchematic( TSubclassOf<UKRSchematic> schematic );

	UPROPERTY( config, EditAnywhere, Category = "Unlocks" )
	TSoftClassPtr<UKRSchematic> mCheckmarkSchematic;
};

/**
 * Holds what unlocks have granted to the whole world, and runs the unlocks of each schematic that is purchased.
 *
 * Flags, lists and slot totals are saved. The counters that unlocks add to are not: the schematic manager rebuilds them at every load. The state
 * changes on the server only, on the game thread.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRUnlockSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRUnlockSubsystem();

	static AKRUnlockSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRUnlockSubsystem* Get( const UObject* worldContext );

	/** Starts listening to purchases. Called once, when the schematic manager exists. */
	void Init();
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Makes the recipe available and marks it as new for every player. */
	void UnlockRecipe( TSubclassOf<UKRRecipe> recipe );
	void MarkRecipeAsNew( TSubclassOf<UKRRecipe> recipe );

	// --- Features ---

	void UnlockMap();
	void UnlockCustomizer();
	void UnlockBlueprints() { mIsBlueprintsUnlocked = true; }
	void UnlockBuildEfficiency() { mIsBuildingEfficiencyUnlocked = true; }
	void UnlockBuildOverclock() { mIsBuildingOverclockUnlocked = true; }
	void UnlockBuildProductionBoost() { mIsBuildingProductionBoostUnlocked = true; }

	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	bool GetIsMapUnlocked() const { return mIsMapUnlocked; }
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	bool GetIsCustomizerUnlocked() const { return mIsCustomizerUnlocked; }
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	bool GetIsBlueprintsUnlocked() const { return mIsBlueprintsUnlocked; }
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	bool GetIsBuildingEfficiencyUnlocked() const { return mIsBuildingEfficiencyUnlocked; }
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	bool GetIsBuildingOverclockUnlocked() const { return mIsBuildingOverclockUnlocked; }
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	bool GetIsBuildingProductionBoostUnlocked() const { return mIsBuildingProductionBoostUnlocked; }

	/** Raises the intensity to this value or, with force, also lowers it. */
	void UnlockSAMIntensity( int32 intensity, bool force ) { mSAMIntensity = force ? intensity : FMath::Max( mSAMIntensity, intensity ); }
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	int32 GetSAMIntensity() const { return mSAMIntensity; }

	// --- Slots. A total is the configured default plus the additional slots, and never falls. An additional count below 1 is ignored ---

	void UnlockInventorySlots( int32 num ) { SetNumOfAdditionalInventorySlots( mNumAdditionalInventorySlots + num ); }
	void SetNumOfAdditionalInventorySlots( int32 num );
	void SetTotalNumInventorySlots( int32 num ) { mNumTotalInventorySlots = FMath::Max( mNumTotalInventorySlots, num ); }
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	int32 GetNumTotalInventorySlots() const { return mNumTotalInventorySlots; }

	void UnlockArmEquipmentSlots( int32 num ) { SetNumAdditionalArmEquipmentSlots( mNumAdditionalArmEquipmentSlots + num ); }
	void SetNumAdditionalArmEquipmentSlots( int32 num );
	void SetTotalNumArmEquipmentSlots( int32 num ) { mNumTotalArmEquipmentSlots = FMath::Max( mNumTotalArmEquipmentSlots, num ); }
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	int32 GetNumTotalArmEquipmentSlots() const { return mNumTotalArmEquipmentSlots; }

	// --- Central storage. Of its unlocks, clients know only the upload time ---

	void UnlockCentralStorageItemStackLimit( int32 increase );
	void UnlockCentralStorageUploadSpeed( float percentDecrease );
	void UnlockCentralStorageUploadSlots( int32 num );
	void Cheat_SetCentralStorageUploadSpeed( float timeToUpload );

	/** Returns how many stacks of each item class central storage can hold. */
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	int32 GetCentralStorageItemStackLimit() const;
	/** Returns the seconds that the upload of one item takes. */
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	float GetCentralStorageTimeToUpload() const;
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	int32 GetCentralStorageNumUploadSlots() const;

	// --- Scanners ---

	void UnlockScannableResource( const FScannableResourcePair& pair );
	/** Adds the entry unless its item is listed. The allowed scanners of two entries are not merged. */
	void UnlockScannableObject( const FScannableObjectData& data );
	/** Empties the list that older saves use. The pairs stay. */
	void RemoveAllScannableResources() { mScannableResources.Empty(); }

	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	TArray<TSubclassOf<UKRResourceDescriptor>> GetScannableResources() const;
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	bool IsNodeScannable( const FScannableResourcePair& pair ) const { return mScannableResourcesPairs.Contains( pair ); }
	/** Returns the items that this scanner may look for. */
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	TArray<TSubclassOf<UKRItemDescriptor>> GetScannableObjects( const UObject* scannerObject ) const;

	// --- Cosmetics. The getters with an output array append to it ---

	void UnlockEmote( TSubclassOf<UKREmote> emote ) { mUnlockedEmotes.AddUnique( emote ); }
	void UnlockTape( TSubclassOf<UKRTapeData> tape );
	void UnlockPlayerCustomization( TSubclassOf<UKRPlayerCustomizationDesc> customization );

	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	void GetUnlockedEmotes( TArray<TSubclassOf<UKREmote>>& out_emotes ) const { out_emotes.Append( mUnlockedEmotes ); }
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	void GetUnlockedTapes( TArray<TSubclassOf<UKRTapeData>>& out_tapes ) const { out_tapes.Append( mUnlockedTapes ); }
	/** Returns what all customization schematics grant, unlocked or not, by ascending menu priority. Duplicates stay. */
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	TArray<TSubclassOf<UKRPlayerCustomizationDesc>> GetAllCustomizationsAvailable() const;
	/** Answers only for a local player. */
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	bool IsCustomizationUnlockedForPlayer( TSubclassOf<UKRPlayerCustomizationDesc> customizationDesc, AKRPlayerController* player ) const;

	/** Records the player, unless the name is empty or is listed in any letter case. */
	void UnlockCheckmark( const FString& playerName );
	/** Compares the names case-sensitively. */
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	bool DoesPlayerHaveCheckmarkUnlocked( const FString& playerName ) const { return HasCheckmark( playerName, ESearchCase::CaseSensitive ); }
	UFUNCTION( BlueprintPure, Category = "Unlocks" )
	void GetPlayersWithCheckmarks( TArray<FKRCheckmarkUnlockData>& out_players ) const { out_players.Append( mPlayersWithCheckmark ); }

	// --- Events ---

	UPROPERTY( BlueprintAssignable, Category = "Unlocks" )
	FKROnSlotsUnlocked mOnUnlockedMoreInventorySlots;

	UPROPERTY( BlueprintAssignable, Category = "Unlocks" )
	FKROnSlotsUnlocked mOnUnlockedMoreArmsSlots;

	UPROPERTY( BlueprintAssignable, Category = "Unlocks" )
	FKROnTapeUnlocked mOnNewTapeUnlocked;

	UPROPERTY( BlueprintAssignable, Category = "Unlocks" )
	FKROnPlayerCustomizationUnlocked mOnNewPlayerCustomizationUnlocked;

	/** Broadcast for every resource or object that is unlocked for scanners, even if it was already. */
	UPROPERTY( BlueprintAssignable, Category = "Unlocks" )
	FKROnScannableUnlocked mOnNewScannableObjectUnlocked;

	UPROPERTY( BlueprintAssignable, Category = "Unlocks" )
	FKROnUnlocked mOnCentralStorageUploadSlotsUnlocked;

	UPROPERTY( BlueprintAssignable, Category = "Unlocks" )
	FKROnUnlocked mOnCentralStorageItemStackLimitUnlocked;

	UPROPERTY( BlueprintAssignable, Category = "Unlocks" )
	FKROnUnlocked mOnCentralStorageUploadSpeedUnlocked;

	UPROPERTY( BlueprintAssignable, Category = "Unlocks" )
	FKROnUnlocked OnCustomizerUnlocked;

	UPROPERTY( BlueprintAssignable, Category = "Unlocks" )
	FKROnUnlocked OnMapUnlocked;

protected:
	/** Gives the buyer of the checkmark schematic the checkmark. */
	UFUNCTION( BlueprintNativeEvent )
	void OnSchematicPurchasedByPlayer( TSubclassOf<UKRSchematic> newSchematic, AKRCharacterPlayer* player );

private:
	UFUNCTION()
	void OnSchematicPurchased( TSubclassOf<UKRSchematic> newSchematic );

	bool HasCheckmark( const FString& playerName, ESearchCase::Type searchCase ) const;
	/** Refreshes the name widgets of the players who have the checkmark. */
	void UpdatePlayerWidgets();

	UFUNCTION()
	void OnRep_MapUnlocked();
	UFUNCTION()
	void OnRep_CustomizerUnlocked();
	UFUNCTION()
	void OnRep_PlayerCheckmarks();

	/** The scanner's resources in older saves. The load converts them to pairs. */
	UPROPERTY( SaveGame )
	TArray<TSubclassOf<UKRResourceDescriptor>> mScannableResources;

	UPROPERTY( SaveGame, Replicated )
	TArray<FScannableResourcePair> mScannableResourcesPairs;

	UPROPERTY( SaveGame, Replicated )
	TArray<FScannableObjectData> mScannableObjectData;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_MapUnlocked )
	bool mIsMapUnlocked = false;

	UPROPERTY( SaveGame, Replicated )
	bool mIsBuildingEfficiencyUnlocked = false;

	UPROPERTY( SaveGame, Replicated )
	bool mIsBuildingOverclockUnlocked = false;

	UPROPERTY( SaveGame, Replicated )
	bool mIsBlueprintsUnlocked = false;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_CustomizerUnlocked )
	bool mIsCustomizerUnlocked = false;

	UPROPERTY( SaveGame, Replicated )
	bool mIsBuildingProductionBoostUnlocked = false;

	UPROPERTY( SaveGame, Replicated )
	int32 mNumTotalInventorySlots = 0;

	UPROPERTY( SaveGame, Replicated )
	int32 mNumTotalArmEquipmentSlots = 0;

	UPROPERTY( SaveGame, Replicated )
	TArray<TSubclassOf<UKREmote>> mUnlockedEmotes;

	UPROPERTY( SaveGame, Replicated )
	TArray<TSubclassOf<UKRTapeData>> mUnlockedTapes;

	UPROPERTY( SaveGame, Replicated )
	TArray<TSubclassOf<UKRPlayerCustomizationDesc>> mUnlockedPlayerCustomizations;

	/** In percent. It may exceed the configured maximum, which is applied when it is read. */
	UPROPERTY( Replicated )
	float mUnlockedCentralStorageTimeToUploadDecrease = 0.f;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_PlayerCheckmarks )
	TArray<FKRCheckmarkUnlockData> mPlayersWithCheckmark;

	UPROPERTY( SaveGame, Replicated )
	int32 mSAMIntensity = 0;

	int32 mNumAdditionalInventorySlots = 0;
	int32 mNumAdditionalArmEquipmentSlots = 0;
	int32 mUnlockedCentralStorageItemStackLimitIncrease = 0;
	int32 mUnlockedCentralStorageUploadSlots = 0;
};
