/*
 * Keeps what has been unlocked in the world and tells clients and listeners about it. Init
 * subscribes to the schematic manager; from then on a purchase on the server runs each unlock of
 * the schematic, and those unlocks call back into the methods here. Such a method stores the
 * result, which for replicated fields also reaches clients, and broadcasts a delegate. After
 * loading, PostLoadGame converts older data and drops entries that no longer name anything. The
 * getters combine the stored increases with defaults from the settings.
 */
#include "Progression/KRUnlockSubsystem.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Inventory/KRCentralStorageSettings.h"
#include "KRActorIndex.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameState.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerSettings.h"
#include "Player/KRPlayerState.h"
#include "Progression/ClassLists.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlockTypes.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUnlockSubsystem )

// Loads the class on first use, which can block; the result is null if none is configured.
TSubclassOf<UKRSchematic> UKRUnlockSettings::GetCheckmarkSchematicClass() { return GetDefault<UKRUnlockSettings>()->mCheckmarkSchematic.LoadSynchronous(); }

bool UKRUnlockSettings::IsCheckmarkSchematic( TSubclassOf<UKRSchematic> schematic )
{
	const UClass* const Checkmark = GetCheckmarkSchematicClass();
	// Subclasses count as well. If no checkmark schematic is configured, no schematic qualifies.
	return Checkmark && schematic && schematic->IsChildOf( Checkmark );
}

AKRUnlockSubsystem::AKRUnlockSubsystem()
{
	// Starts from the configured defaults, so the totals are usable before anything has been
	// unlocked.
	SetTotalNumInventorySlots( GetDefault<UKRPlayerSettings>()->mDefaultPlayerInventorySlots );
	SetTotalNumArmEquipmentSlots( GetDefault<UKRPlayerSettings>()->mDefaultArmEquipmentSlots );
}

AKRUnlockSubsystem* AKRUnlockSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mUnlockSubsystem ); }

AKRUnlockSubsystem* AKRUnlockSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mUnlockSubsystem );
}

void AKRUnlockSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRUnlockSubsystem, mScannableResourcesPairs );
	DOREPLIFETIME( AKRUnlockSubsystem, mScannableObjectData );
	DOREPLIFETIME( AKRUnlockSubsystem, mIsMapUnlocked );
	DOREPLIFETIME( AKRUnlockSubsystem, mIsBuildingEfficiencyUnlocked );
	DOREPLIFETIME( AKRUnlockSubsystem, mIsBuildingOverclockUnlocked );
	DOREPLIFETIME( AKRUnlockSubsystem, mIsBlueprintsUnlocked );
	DOREPLIFETIME( AKRUnlockSubsystem, mIsCustomizerUnlocked );
	DOREPLIFETIME( AKRUnlockSubsystem, mIsBuildingProductionBoostUnlocked );
	// Clients receive the finished totals; the additional counts that the setters compare against
	// are not registered here.
	DOREPLIFETIME( AKRUnlockSubsystem, mNumTotalInventorySlots );
	DOREPLIFETIME( AKRUnlockSubsystem, mNumTotalArmEquipmentSlots );
	DOREPLIFETIME( AKRUnlockSubsystem, mUnlockedEmotes );
	DOREPLIFETIME( AKRUnlockSubsystem, mUnlockedTapes );
	DOREPLIFETIME( AKRUnlockSubsystem, mUnlockedPlayerCustomizations );
	DOREPLIFETIME( AKRUnlockSubsystem, mUnlockedCentralStorageTimeToUploadDecrease );
	DOREPLIFETIME( AKRUnlockSubsystem, mPlayersWithCheckmark );
	DOREPLIFETIME( AKRUnlockSubsystem, mSAMIntensity );
}

void AKRUnlockSubsystem::Init()
{
	if( AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() ) )
	{
		// Both delegates are needed: the first drives the unlocks, while the second also names the
		// player, without whom no checkmark can be given. Adding them uniquely keeps a second Init
		// from handling each purchase twice.
		Schematics->PurchasedSchematicDelegate.AddUniqueDynamic( this, &AKRUnlockSubsystem::OnSchematicPurchased );
		Schematics->PurchasedSchematicInstigatorDelegate.AddUniqueDynamic( this, &AKRUnlockSubsystem::OnSchematicPurchasedByPlayer );
	}
}

void AKRUnlockSubsystem::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	KRClassLists::WarnOfMissing( KRClassLists::RemoveMissing( mScannableResources ), TEXT( "mScannableResources" ) );
	// Converts the older list, which had no node type, only if there are no pairs yet. Two old
	// resources become two pairs of type Node, and emptying the list keeps them from being
	// converted again.
	if( mScannableResourcesPairs.IsEmpty() )
	{
		for( const TSubclassOf<UKRResourceDescriptor> Resource : mScannableResources )
		{
			UnlockScannableResource( { Resource, EResourceNodeType::Node } );
		}
		mScannableResources.Empty();
	}
	// Has to follow the conversion, so that pairs made from the older list are checked too.
	mScannableResourcesPairs.RemoveAll( []( const FScannableResourcePair& pair ) { return !pair.ResourceDescriptor; } );
	mScannableObjectData.RemoveAll( []( const FScannableObjectData& data ) { return !data.ItemDescriptor; } );

	KRClassLists::WarnOfMissing( KRClassLists::RemoveMissing( mUnlockedEmotes ), TEXT( "mUnlockedEmotes" ) );
	KRClassLists::RemoveMissing( mUnlockedTapes );
	KRClassLists::RemoveMissing( mUnlockedPlayerCustomizations );
	// UnlockCheckmark refuses empty names, so an entry without one is of no use.
	mPlayersWithCheckmark.RemoveAll( []( const FKRCheckmarkUnlockData& entry ) { return entry.PlayerName.IsEmpty(); } );

	// Each player gets as many slots, and a damaged save must not fill the memory with them.
	constexpr int32 MaxPlausibleSlots = 10000;
	// A loaded total of 25000 becomes 10000; anything up to the limit is kept.
	mNumTotalInventorySlots = FMath::Min( mNumTotalInventorySlots, MaxPlausibleSlots );
	mNumTotalArmEquipmentSlots = FMath::Min( mNumTotalArmEquipmentSlots, MaxPlausibleSlots );
}

void AKRUnlockSubsystem::OnSchematicPurchased( TSubclassOf<UKRSchematic> newSchematic )
{
	// Only the server runs the unlocks; clients see the outcome through the replicated fields.
	if( HasAuthority() && UKRSchematic::CanGiveAccessToSchematic( newSchematic, GetWorld() ) )
	{
		for( UKRUnlock* const Unlock : UKRSchematic::GetUnlocksOfClass<UKRUnlock>( newSchematic ) )
		{
			// Calls Unlock rather than Apply, so OnUnlock fires and recipes are also marked as
			// new.
			Unlock->Unlock( this );
		}
	}
}

void AKRUnlockSubsystem::OnSchematicPurchasedByPlayer_Implementation( TSubclassOf<UKRSchematic> newSchematic, AKRCharacterPlayer* player )
{
	// A checkmark is stored by player name, so a purchase without a player, or by a character
	// without a player state, gives none.
	const APlayerState* const PlayerState = player ? player->GetPlayerState() : nullptr;
	if( HasAuthority() && PlayerState && UKRUnlockSettings::IsCheckmarkSchematic( newSchematic ) )
	{
		UnlockCheckmark( PlayerState->GetPlayerName() );
	}
}

// Does in one call what UKRUnlockRecipe splits between ApplyEffect, which makes a recipe
// available, and Unlock, which marks it as new.
void AKRUnlockSubsystem::UnlockRecipe( TSubclassOf<UKRRecipe> recipe )
{
	if( AKRRecipeManager* const Recipes = AKRRecipeManager::Get( GetWorld() ) )
	{
		Recipes->AddAvailableRecipe( recipe );
	}
	MarkRecipeAsNew( recipe );
}

void AKRUnlockSubsystem::MarkRecipeAsNew( TSubclassOf<UKRRecipe> recipe )
{
	// Reaches only players who are in the game now; one who joins later gets no mark from this
	// call.
	for( APlayerState* const Player : GetWorld()->GetGameState()->PlayerArray )
	{
		if( AKRPlayerState* const PlayerState = Cast<AKRPlayerState>( Player ); IsValid( PlayerState ) )
		{
			PlayerState->AddNewRecipe( recipe );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Features and slots

void AKRUnlockSubsystem::UnlockMap()
{
	mIsMapUnlocked = true;
	// In C++, replication calls notify functions on clients only, so the server calls this one
	// itself to reach its own listeners.
	OnRep_MapUnlocked();
}

void AKRUnlockSubsystem::OnRep_MapUnlocked() { OnMapUnlocked.Broadcast(); }

void AKRUnlockSubsystem::UnlockCustomizer()
{
	mIsCustomizerUnlocked = true;
	OnRep_CustomizerUnlocked();
}

void AKRUnlockSubsystem::OnRep_CustomizerUnlocked() { OnCustomizerUnlocked.Broadcast(); }

void AKRUnlockSubsystem::SetNumOfAdditionalInventorySlots( int32 num )
{
	// The number is the whole addition, not an increment: with 16 default slots, a call with 5
	// gives 21 and a later one with 8 gives 24. Zero and negative numbers are ignored, so this
	// cannot take the addition back to nothing.
	if( num > 0 && num != mNumAdditionalInventorySlots && HasAuthority() )
	{
		mNumAdditionalInventorySlots = num;
		SetTotalNumInventorySlots( GetDefault<UKRPlayerSettings>()->mDefaultPlayerInventorySlots + num );
		mOnUnlockedMoreInventorySlots.Broadcast( num );
	}
}

void AKRUnlockSubsystem::SetNumAdditionalArmEquipmentSlots( int32 num )
{
	constexpr int32 MaxAdditionalSlotsWithController = 5;
	if( num > 0 && num != mNumAdditionalArmEquipmentSlots && HasAuthority() )
	{
		// With the controller interface, a request for 8 is stored as 5. The total and the
		// broadcast below use the stored number, so they respect the limit too.
		mNumAdditionalArmEquipmentSlots = UKRBlueprintFunctionLibrary::ShouldShowControllerUI() ? FMath::Min( num, MaxAdditionalSlotsWithController ) : num;
		SetTotalNumArmEquipmentSlots( GetDefault<UKRPlayerSettings>()->mDefaultArmEquipmentSlots + mNumAdditionalArmEquipmentSlots );
		mOnUnlockedMoreArmsSlots.Broadcast( mNumAdditionalArmEquipmentSlots );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Central storage

void AKRUnlockSubsystem::UnlockCentralStorageItemStackLimit( int32 increase )
{
	// Increases add up, unlike the slot setters above: 50 and then 100 give 150, and applying the
	// same unlock twice counts twice.
	mUnlockedCentralStorageItemStackLimitIncrease += increase;
	mOnCentralStorageItemStackLimitUnlocked.Broadcast();
}

void AKRUnlockSubsystem::UnlockCentralStorageUploadSpeed( float percentDecrease )
{
	// Percentages are summed, not compounded: 20 and 30 make 50. The sum may pass the maximum,
	// since GetCentralStorageTimeToUpload caps it when reading.
	mUnlockedCentralStorageTimeToUploadDecrease += percentDecrease;
	mOnCentralStorageUploadSpeedUnlocked.Broadcast();
}

void AKRUnlockSubsystem::UnlockCentralStorageUploadSlots( int32 num )
{
	mUnlockedCentralStorageUploadSlots += num;
	mOnCentralStorageUploadSlotsUnlocked.Broadcast();
}

void AKRUnlockSubsystem::Cheat_SetCentralStorageUploadSpeed( float timeToUpload )
{
	const UKRCentralStorageSettings* const Settings = GetDefault<UKRCentralStorageSettings>();
	// Inverts the formula of GetCentralStorageTimeToUpload. With a default of 60, a wanted time of
	// 15 needs a decrease of (60 - 15) / 60 * 100 = 75 percent. A time above the default gives a
	// negative decrease: 90 gives -50, which reads back as 90.
	const float Decrease = ( Settings->mDefaultTimeToUpload - timeToUpload ) / Settings->mDefaultTimeToUpload * 100.f;
	// Replaces the sum earned so far instead of adding to it. With a maximum of 50, the 75 from
	// above becomes 50 and the time ends up at 30.
	mUnlockedCentralStorageTimeToUploadDecrease = FMath::Min( Decrease, Settings->mMaxTimeToUploadPercentageDecrease );
	mOnCentralStorageUploadSpeedUnlocked.Broadcast();
}

int32 AKRUnlockSubsystem::GetCentralStorageItemStackLimit() const
{
	return GetDefault<UKRCentralStorageSettings>()->mDefaultItemStackLimit + mUnlockedCentralStorageItemStackLimitIncrease;
}

float AKRUnlockSubsystem::GetCentralStorageTimeToUpload() const
{
	const UKRCentralStorageSettings* const Settings = GetDefault<UKRCentralStorageSettings>();
	// Capped here and not in the stored field: a sum of 75 with a maximum of 50 and a default of
	// 60 gives 60 * 0.5 = 30.
	const float Decrease = FMath::Min( mUnlockedCentralStorageTimeToUploadDecrease, Settings->mMaxTimeToUploadPercentageDecrease );
	return Settings->mDefaultTimeToUpload * ( 1.f - Decrease / 100.f );
}

int32 AKRUnlockSubsystem::GetCentralStorageNumUploadSlots() const
{
	return GetDefault<UKRPlayerSettings>()->mDefaultUploadSlots + mUnlockedCentralStorageUploadSlots;
}

// ---------------------------------------------------------------------------------------------------------------------
// Scanners

void AKRUnlockSubsystem::UnlockScannableResource( const FScannableResourcePair& pair )
{
	mScannableResourcesPairs.AddUnique( pair );
	// Broadcast even if the pair was already known, so listeners must cope with repeats.
	mOnNewScannableObjectUnlocked.Broadcast( pair.ResourceDescriptor.Get() );
}

void AKRUnlockSubsystem::UnlockScannableObject( const FScannableObjectData& data )
{
	// Entries are matched by item alone. A second entry for the same item is dropped, along with
	// its list of allowed scanners; the first one stays in force.
	if( !mScannableObjectData.ContainsByPredicate( [ & ]( const FScannableObjectData& entry ) { return entry.ItemDescriptor == data.ItemDescriptor; } ) )
	{
		mScannableObjectData.Add( data );
	}
	mOnNewScannableObjectUnlocked.Broadcast( data.ItemDescriptor );
}

TArray<TSubclassOf<UKRResourceDescriptor>> AKRUnlockSubsystem::GetScannableResources() const
{
	TArray<TSubclassOf<UKRResourceDescriptor>> Resources;
	for( const FScannableResourcePair& Pair : mScannableResourcesPairs )
	{
		// Two pairs can name the same resource with different node types; the result lists it
		// once.
		Resources.AddUnique( Pair.ResourceDescriptor );
	}
	return Resources;
}

TArray<TSubclassOf<UKRItemDescriptor>> AKRUnlockSubsystem::GetScannableObjects( const UObject* scannerObject ) const
{
	// Instances of subclasses match as well. Without a scanner object, or for an entry with no
	// allowed classes, nothing matches.
	const auto IsScannerOfClass = [ scannerObject ]( TSubclassOf<AActor> allowed ) { return allowed && scannerObject && scannerObject->IsA( allowed ); };
	TArray<TSubclassOf<UKRItemDescriptor>> Items;
	for( const FScannableObjectData& Entry : mScannableObjectData )
	{
		if( Entry.ActorsAllowedToScan.ContainsByPredicate( IsScannerOfClass ) )
		{
			Items.AddUnique( Entry.ItemDescriptor );
		}
	}
	return Items;
}

// ---------------------------------------------------------------------------------------------------------------------
// Cosmetics

void AKRUnlockSubsystem::UnlockTape( TSubclassOf<UKRTapeData> tape )
{
	// The check keeps the broadcast to one per tape. UKRUnlockTape relies on it, as its Unlock
	// arrives here twice for each tape.
	if( !mUnlockedTapes.Contains( tape ) )
	{
		mUnlockedTapes.Add( tape );
		mOnNewTapeUnlocked.Broadcast( tape );
	}
}

void AKRUnlockSubsystem::UnlockPlayerCustomization( TSubclassOf<UKRPlayerCustomizationDesc> customization )
{
	if( !mUnlockedPlayerCustomizations.Contains( customization ) )
	{
		mUnlockedPlayerCustomizations.Add( customization );
		mOnNewPlayerCustomizationUnlocked.Broadcast( customization );
	}
}

// Lists what the customization schematics contain without looking at
// mUnlockedPlayerCustomizations, so locked ones can be included. One that appears in several
// unlocks is listed several times.
TArray<TSubclassOf<UKRPlayerCustomizationDesc>> AKRUnlockSubsystem::GetAllCustomizationsAvailable() const
{
	TArray<TSubclassOf<UKRSchematic>> Schematics;
	if( const AKRSchematicManager* const Manager = AKRSchematicManager::Get( GetWorld() ) )
	{
		Manager->GetAllSchematicsOfType( ESchematicType::EST_Customization, Schematics );
	}
	TArray<TSubclassOf<UKRPlayerCustomizationDesc>> Customizations;
	for( const TSubclassOf<UKRSchematic> Schematic : Schematics )
	{
		for( const UKRUnlockCustomization* const Unlock : UKRSchematic::GetUnlocksOfClass<UKRUnlockCustomization>( Schematic ) )
		{
			Customizations.Append( Unlock->mCustomizationUnlocks );
		}
	}
	// Lowest menu priority comes first. The sort is not stable, so the order among equal
	// priorities is not fixed.
	Customizations.Sort( []( TSubclassOf<UKRPlayerCustomizationDesc> a, TSubclassOf<UKRPlayerCustomizationDesc> b )
		{ return UKRItemDescriptor::GetMenuPriority( a ) < UKRItemDescriptor::GetMenuPriority( b ); } );
	return Customizations;
}

bool AKRUnlockSubsystem::IsCustomizationUnlockedForPlayer( TSubclassOf<UKRPlayerCustomizationDesc> customizationDesc, AKRPlayerController* player ) const
{
	// Meant for the local player's own machine: for a remote controller the answer is false, with
	// a warning, whatever has been unlocked.
	if( !customizationDesc || !player || !player->IsLocalController() )
	{
		UE_LOG( LogFactory, Warning,
			TEXT( "AKRUnlockSubsystem::IsCustomizationUnlockedForPlayer Invalid customization descriptor or player is not a local controller" ) );
		return false;
	}
	// Unlocked customizations are shared by all players, so the controller has no influence on
	// this result.
	return UKRPlayerCustomizationDesc::IsUnlockedByDefault( customizationDesc ) || mUnlockedPlayerCustomizations.Contains( customizationDesc );
}

bool AKRUnlockSubsystem::HasCheckmark( const FString& playerName, ESearchCase::Type searchCase ) const
{
	return mPlayersWithCheckmark.ContainsByPredicate(
		[ & ]( const FKRCheckmarkUnlockData& entry ) { return entry.PlayerName.Equals( playerName, searchCase ); } );
}

void AKRUnlockSubsystem::UnlockCheckmark( const FString& playerName )
{
	if( playerName.IsEmpty() || DoesPlayerHaveCheckmarkUnlocked( playerName ) )
	{
		return;
	}
	// Ignoring case prevents near duplicates: with "Nova" stored, "NOVA" adds no second entry.
	if( !HasCheckmark( playerName, ESearchCase::IgnoreCase ) )
	{
		mPlayersWithCheckmark.Add( { playerName, FDateTime::Now() } );
	}
	UpdatePlayerWidgets();
}

// Brings name widgets up to date on clients once the list arrives; the server does so directly in
// UnlockCheckmark.
void AKRUnlockSubsystem::OnRep_PlayerCheckmarks() { UpdatePlayerWidgets(); }

void AKRUnlockSubsystem::UpdatePlayerWidgets()
{
	// Refreshes every character, since the stored names do not say which character belongs to
	// them.
	for( AKRCharacterPlayer* const Character : UKRActorIndex::Find<AKRCharacterPlayer>( GetWorld() ) )
	{
		Character->UpdatePlayerNameWidget();
	}
}
