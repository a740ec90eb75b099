/*
 * Keeps what others see of a player in step with the player's state: name tag, colours and helmet,
 * map representation, and the list of actors that perceive the player. Name, colour and online
 * state come from the controlling player state, with cached or default values when there is none.
 * The server owns the perception list; it adds and removes entries, while clients learn of changes
 * through OnRep_ActorPerceptionInfo. Creature state changes are passed on only for entries that
 * have been announced, so listeners hear of an actor before they hear what it does.
 */
#include "Character/KRCharacterPlayer.h"

#include "Components/CapsuleComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Components/WidgetComponent.h"
#include "Creature/KRCreature.h"
#include "Creature/KRCreatureController.h"
#include "Engine/World.h"
#include "Equipment/KREquipment.h"
#include "GameFramework/GameModeBase.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerSettings.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRCharacterPlayerRepresentation.h"
#include "TimerManager.h"
#include "UI/KRPlayerNameTagWidget.h"
#include "WheeledVehicles/KRDriveablePawn.h"

// ---------------------------------------------------------------------------------------------------------------------
// The online state and the name tag

AKRPlayerState* AKRCharacterPlayer::GetControllingPlayerState() const
{
	AKRPlayerState* const OwnState = GetPlayerState<AKRPlayerState>();
	// A driver's player state may sit on the vehicle instead of on this character, so the vehicle
	// is asked when the character has none.
	return OwnState || !IsValid( mDrivenVehicle ) ? OwnState : mDrivenVehicle->GetPlayerState<AKRPlayerState>();
}

void AKRCharacterPlayer::UpdatePlayerStatus()
{
	SetOnlineState( GetControllingPlayerState() != nullptr );
	// SetOnlineState updates the representation only on a change and only on the server. This call
	// also covers clients and a change of vehicle.
	UpdateRepresentation_Local();
	UpdateEquipmentVisibility();
}

void AKRCharacterPlayer::SetOnlineState( bool online )
{
	// An unset value counts as a change, so the first call always sets up the tag location and the
	// representation, even for a player who is offline.
	if( !mOnlineState.IsSet() || mOnlineState.GetValue() != online )
	{
		mOnlineState = online;
		UpdatePlayerNameTagLocation();
		UpdateRepresentation();
	}
	// This runs without a change too, because the name or colour may differ while the online state
	// stays the same.
	UpdatePlayerNameWidget();
}

void AKRCharacterPlayer::UpdatePlayerNameWidget()
{
	// Clearing first keeps at most one retry pending, however often this is called from elsewhere.
	GetWorldTimerManager().ClearTimer( mNameWidgetRetryHandle );
	const AKRPlayerState* const State = GetControllingPlayerState();
	if( State )
	{
		// The name is cached while the state exists, so that the tag and the map can still show it
		// after the player has left.
		mCachedPlayerName = State->GetPlayerName();
		const bool IsShown = !IsLocallyControlled() || ( IsCinematicControlled() && mCinematicPlayerSettings.bShowNameTag );
		mPlayerNameWidgetComponent->SetVisibility( IsShown );
		if( !IsShown )
		{
			return;
		}
	}

	UKRPlayerNameTagWidget* const NameTag = Cast<UKRPlayerNameTagWidget>( mPlayerNameWidgetComponent->GetWidget() );
	if( !NameTag )
	{
		// A dedicated server never creates the widget.
		if( GetNetMode() != NM_DedicatedServer )
		{
			mNameWidgetRetryHandle = GetWorldTimerManager().SetTimerForNextTick( this, &AKRCharacterPlayer::UpdatePlayerNameWidget );
		}
	}
	else if( State )
	{
		const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
		NameTag->UpdatePlayerData(
			mCachedPlayerName, State->GetNametagColor(), true, Unlocks && Unlocks->DoesPlayerHaveCheckmarkUnlocked( mCachedPlayerName ) );
	}
	else
	{
		// An offline player keeps the last known name. The placeholder from the settings appears
		// only if no name was ever cached.
		const UKRPlayerSettings* const Settings = GetDefault<UKRPlayerSettings>();
		NameTag->UpdatePlayerData(
			mCachedPlayerName.IsEmpty() ? Settings->mNoCachedPlayerName.ToString() : mCachedPlayerName, Settings->mOfflinePlayerColor, false, false );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The player's look

void AKRCharacterPlayer::OnPlayerStateChanged( APlayerState* newPlayerState, APlayerState* oldPlayerState )
{
	Super::OnPlayerStateChanged( newPlayerState, oldPlayerState );
	// The subscription moves from the old state to the new one; otherwise a state this character
	// has lost could still change its look.
	if( AKRPlayerState* const OldState = Cast<AKRPlayerState>( oldPlayerState ) )
	{
		OldState->mOnPlayerCustomizationDataChanged.RemoveDynamic( this, &AKRCharacterPlayer::OnPlayerCustomizationDataChanged );
	}
	if( AKRPlayerState* const NewState = Cast<AKRPlayerState>( newPlayerState ) )
	{
		NewState->mOnPlayerCustomizationDataChanged.AddUniqueDynamic( this, &AKRCharacterPlayer::OnPlayerCustomizationDataChanged );
	}
	UpdatePlayerCustomizationData();
}

void AKRCharacterPlayer::UpdatePlayerCustomizationData()
{
	const AKRPlayerState* const State = GetPlayerState<AKRPlayerState>();
	// The look is cached before it is applied, because the equipment below is given the cached
	// copy and has to match the body.
	mCachedPlayerCustomizationData = State ? State->GetPlayerCustomizationData() : mDefaultPlayerCustomization;
	ApplyPlayerCustomizationData( mCachedPlayerCustomizationData );
	ForEachActiveEquipment( [ this ]( AKREquipment& equipment ) { equipment.ApplyPlayerCustomizationData( mCachedPlayerCustomizationData ); } );
}

void AKRCharacterPlayer::ApplyPlayerCustomizationData_Implementation( const FPlayerCustomizationData& data )
{
	const auto ToVector = []( const FLinearColor& color ) { return FVector( color.R, color.G, color.B ); };
	for( USkeletalMeshComponent* const Part : { GetMesh1P(), GetMesh3P() } )
	{
		// Each colour fills three floats: the primary 0 to 2, the secondary 3 to 5 and the detail
		// 6 to 8. The materials have to read the same slots. Alpha is dropped.
		Part->SetCustomPrimitiveDataVector3( 0, ToVector( data.PrimaryColor ) );
		Part->SetCustomPrimitiveDataVector3( 3, ToVector( data.SecondaryColor ) );
		Part->SetCustomPrimitiveDataVector3( 6, ToVector( data.DetailColor ) );
	}
	if( IsValid( mHelmetMesh ) )
	{
		mHelmetMesh->SetStaticMesh( UKRPlayerHelmetCustomizationDesc::GetHelmetMesh( data.HelmetCustomizationDesc ) );
	}
}

void AKRCharacterPlayer::SetupDefaultPlayerCustomizationData()
{
	// Clients have no game mode and so end up with mDefaultPlayerCustomization. On the server the
	// class default of the player state is used if it names a helmet. Only the cache is filled
	// here; nothing is applied to the meshes.
	const AGameModeBase* const GameMode = GetWorld()->GetAuthGameMode();
	const AKRPlayerState* const NewPlayer = GameMode ? Cast<AKRPlayerState>( GameMode->PlayerStateClass.GetDefaultObject() ) : nullptr;
	const bool HasCompleteLook = NewPlayer && NewPlayer->GetPlayerCustomizationData().HelmetCustomizationDesc;
	mCachedPlayerCustomizationData = HasCompleteLook ? NewPlayer->GetPlayerCustomizationData() : mDefaultPlayerCustomization;
}

void AKRCharacterPlayer::RepairCachedCustomization()
{
	// A player who is here may have chosen to wear no helmet.
	if( !mCachedPlayerCustomizationData.HelmetCustomizationDesc.Get() && !GetPlayerState() )
	{
		SetupDefaultPlayerCustomizationData();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The map and the compass

bool AKRCharacterPlayer::AddAsRepresentation()
{
	UKRActorRepresentation* const Representation = IsOnServer() ? AddAsRepresentationOfClass( UKRCharacterPlayerRepresentation::StaticClass() ) : nullptr;
	if( Representation )
	{
		mCachedActorRepresentation = Representation;
	}
	return Representation != nullptr;
}

// On a client this returns false without touching anything. Callers that need the local side
// updated there use UpdateRepresentation_Local.
bool AKRCharacterPlayer::UpdateRepresentation() { return IsOnServer() && UpdateRepresentation_Local(); }

bool AKRCharacterPlayer::UpdateRepresentation_Local()
{
	// The marker is hidden only for an online driver. A character whose player is offline stays
	// visible even with a vehicle set.
	if( mCachedActorRepresentation )
	{
		// The representation of the vehicle stands for its driver.
		mCachedActorRepresentation->SetHidden( IsPlayerOnline() && IsValid( mDrivenVehicle ) );
	}
	AKRActorRepresentationManager* const Manager = AKRActorRepresentationManager::Get( GetWorld() );
	return Manager && Manager->UpdateRepresentationOfActor( this );
}

bool AKRCharacterPlayer::RemoveAsRepresentation()
{
	// The cached pointer is dropped on every machine, though only the server goes on to remove the
	// representation itself.
	mCachedActorRepresentation = nullptr;
	return IsOnServer() && IKRActorRepresentationInterface::RemoveAsRepresentation();
}

// The actor's location is the centre of its capsule, so this gives the top: a centre at height 500
// with a half height of 90 yields 590.
FVector AKRCharacterPlayer::GetRealActorLocation() { return GetActorLocation() + FVector::UpVector * GetCapsuleComponent()->GetUnscaledCapsuleHalfHeight(); }

UTexture2D* AKRCharacterPlayer::GetActorRepresentationTexture()
{
	// Death is checked first, so a dead player who is also offline gets the dead texture.
	if( !IsAliveAndWell() )
	{
		return mActorRepresentationTextureDead;
	}
	return IsPlayerOnline() ? mActorRepresentationTexture : mActorRepresentationTextureOffline;
}

FText AKRCharacterPlayer::GetActorRepresentationText()
{
	const AKRPlayerState* const State = GetControllingPlayerState();
	return FText::AsCultureInvariant( State ? State->GetPlayerName() : mCachedPlayerName );
}

FLinearColor AKRCharacterPlayer::GetActorRepresentationColor()
{
	const AKRPlayerState* const State = GetControllingPlayerState();
	return State ? State->GetNametagColor() : GetDefault<UKRPlayerSettings>()->mOfflinePlayerColor;
}

// ---------------------------------------------------------------------------------------------------------------------
// The actors that perceive the player

static AKRCreatureController* FindPerceivingController( const AActor* actor )
{
	const AKRCreature* const Creature = Cast<AKRCreature>( actor );
	return IsValid( Creature ) ? Creature->GetController<AKRCreatureController>() : nullptr;
}

static int32 FindPerceptionIndex( const TArray<FKRActorPlayerPerceptionInfo>& entries, const AActor* actor )
{
	return entries.IndexOfByPredicate( [ actor ]( const FKRActorPlayerPerceptionInfo& entry ) { return entry.Actor == actor; } );
}

// The result points into the array, so it must not be kept across anything that may add or remove
// entries.
const FKRActorPlayerPerceptionInfo* AKRCharacterPlayer::GetPerceptionInfoForActor( const AActor* actor ) const
{
	const int32 Index = FindPerceptionIndex( mActorPerceptionInfo, actor );
	return Index != INDEX_NONE ? &mActorPerceptionInfo[ Index ] : nullptr;
}

void AKRCharacterPlayer::RegisterPerceivingActor( AActor* actor )
{
	// An actor that is already listed is ignored, which keeps one entry per actor and one
	// announcement for it.
	if( !HasAuthority() || GetPerceptionInfoForActor( actor ) )
	{
		return;
	}
	if( actor == this )
	{
		UE_LOG( LogGame, Error, TEXT( "\"%s\": Player is trying to register itself as a perceiving actor." ), *GetName() );
		return;
	}

	FKRActorPlayerPerceptionInfo Entry;
	Entry.Actor = actor;
	// The call also fills in the aggro level before the entry is announced. A false result is only
	// logged, and the entry is added all the same.
	if( !UpdateActorPerceptionInfo( Entry ) )
	{
		UE_LOG( LogGame, Error,
			TEXT( "\"%s\": Actor perception info was added for actor \"%s\", but immediately wants to be removed according to the update function." ),
			*GetName(), *GetNameSafe( actor ) );
	}
	Entry.WasAnnounced = true;
	// The entry is in the list before the broadcast, so a listener that looks the actor up will
	// find it.
	mActorPerceptionInfo.Add( Entry );
	mOnActorPerceptionInfoAdded.Broadcast( Entry );

	if( AKRCreatureController* const CreatureController = FindPerceivingController( actor ) )
	{
		CreatureController->mOnCreatureStateChanged.AddUniqueDynamic( this, &AKRCharacterPlayer::OnPerceivingCreatureStateChange );
	}
}

void AKRCharacterPlayer::UnregisterPerceivingActor( AActor* actor )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogGame, Warning, TEXT( "AKRCharacterPlayer::UnregisterPerceivingActor should only be called on server." ) );
		return;
	}
	if( const int32 Index = FindPerceptionIndex( mActorPerceptionInfo, actor ); Index != INDEX_NONE )
	{
		RemovePerceptionEntryAt( Index );
	}
}

// Returns whether the entry may stay, and refreshes its aggro level on the way. Invalid actors and
// dead creatures have to go, as do creatures whose controller no longer has this player among its
// targets. An actor without a creature controller stays, and its level is left as it is.
bool AKRCharacterPlayer::UpdateActorPerceptionInfo( FKRActorPlayerPerceptionInfo& entry ) const
{
	const AKRCreature* const Creature = Cast<AKRCreature>( entry.Actor );
	if( !IsValid( entry.Actor ) || ( Creature && !Creature->IsAliveAndWell() ) )
	{
		return false;
	}
	const AKRCreatureController* const CreatureController = FindPerceivingController( Creature );
	if( !CreatureController )
	{
		return true;
	}
	const FKRCreatureAggroData* const Aggro = CreatureController->mAggroTargets.FindByPredicate(
		[ this ]( const FKRCreatureAggroData& data ) { return data.Target == this; } );
	if( Aggro )
	{
		entry.AggroLevel = Aggro->Aggro;
	}
	return Aggro != nullptr;
}

void AKRCharacterPlayer::TickPerception()
{
	for( int32 Index = 0; Index < mActorPerceptionInfo.Num(); )
	{
		// The update stands first in the condition so that it runs on clients too, where nothing
		// is removed. After a removal the index stays: if entry 1 of three goes, the former entry
		// 2 is now at 1 and still needs its turn.
		if( UpdateActorPerceptionInfo( mActorPerceptionInfo[ Index ] ) || !HasAuthority() )
		{
			++Index;
		}
		else
		{
			RemovePerceptionEntryAt( Index );
		}
	}
}

void AKRCharacterPlayer::RemovePerceptionEntryAt( int32 index )
{
	// The entry leaves first, because a listener may change the list.
	const FKRActorPlayerPerceptionInfo Entry = mActorPerceptionInfo[ index ];
	mActorPerceptionInfo.RemoveAt( index );
	RemoveActorPerceptionInfo( Entry );
}

void AKRCharacterPlayer::RemoveActorPerceptionInfo( const FKRActorPlayerPerceptionInfo& entry )
{
	// Listeners who were never told of the actor are not told that it left, but the controller is
	// unsubscribed in either case.
	if( entry.WasAnnounced )
	{
		mOnActorPerceptionInfoRemoved.Broadcast( entry );
	}
	if( AKRCreatureController* const CreatureController = FindPerceivingController( entry.Actor ) )
	{
		CreatureController->mOnCreatureStateChanged.RemoveDynamic( this, &AKRCharacterPlayer::OnPerceivingCreatureStateChange );
	}
}

// Compares the lists by actor, not by position. If the old list is A, B and the new one B, C, then
// A is reported as removed and C as added, while B causes no broadcast although it changed places.
// An entry whose actor was null before and has now arrived counts as added.
void AKRCharacterPlayer::OnRep_ActorPerceptionInfo( const TArray<FKRActorPlayerPerceptionInfo>& oldInfo )
{
	// Replication moves actors from entry to entry without their flags. An entry is announced as soon as its actor has arrived.
	for( FKRActorPlayerPerceptionInfo Entry : oldInfo )
	{
		if( !GetPerceptionInfoForActor( Entry.Actor ) )
		{
			// A plain null check is enough here, so an actor that is being destroyed is still
			// reported as removed.
			Entry.WasAnnounced = Entry.Actor != nullptr;
			RemoveActorPerceptionInfo( Entry );
		}
	}
	for( FKRActorPlayerPerceptionInfo& Entry : mActorPerceptionInfo )
	{
		// The flag is set before the broadcast, so a creature state change that comes in from then
		// on is passed to the listeners.
		Entry.WasAnnounced = IsValid( Entry.Actor );
		if( Entry.WasAnnounced && FindPerceptionIndex( oldInfo, Entry.Actor ) == INDEX_NONE )
		{
			mOnActorPerceptionInfoAdded.Broadcast( Entry );
		}
	}
}

void AKRCharacterPlayer::OnPerceivingCreatureStateChange( AKRCreatureController* creatureController, ECreatureState previousState, ECreatureState newState )
{
	AKRCreature* const Creature = creatureController ? creatureController->GetControlledCreature() : nullptr;
	if( !Creature )
	{
		return;
	}
	// Without a connection the call below runs on this machine.
	if( GetNetConnection() )
	{
		BroadcastCreatureStateChange( Creature, newState );
	}
	// A remote player's change is thus broadcast once on the server and once on the owning client,
	// and a local player's only once.
	Client_OnPerceivingCreatureStateChange( Creature, newState );
}

void AKRCharacterPlayer::Client_OnPerceivingCreatureStateChange_Implementation( AKRCreature* creature, ECreatureState newState )
{
	BroadcastCreatureStateChange( creature, newState );
}

void AKRCharacterPlayer::BroadcastCreatureStateChange( const AKRCreature* creature, ECreatureState newState )
{
	// A client that does not have the creature yet receives null here, and also in the creature's entry.
	const FKRActorPlayerPerceptionInfo* const Entry = creature ? GetPerceptionInfoForActor( creature ) : nullptr;
	if( Entry && Entry->WasAnnounced )
	{
		// Listeners get a copy of the entry, because one of them may change the list and leave the
		// pointer dangling.
		mOnCreaturePerceptionStateChanged.Broadcast( FKRActorPlayerPerceptionInfo( *Entry ), newState );
	}
	else if( Entry )
	{
		UE_LOG( LogGame, Warning, TEXT( "Player \"%s\" received a CreaturePerceptionStateChange call before InfoAdded event has been called." ), *GetName() );
	}
}
