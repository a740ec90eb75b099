/*
 * Keeps the member list of one circuit and the flags by which the subsystem learns that work is
 * due. Changes to the members merely set a flag, and the tick of the outer AKRCircuitSubsystem
 * then rebuilds the circuit or calls OnCircuitChanged. Loading runs the other way round:
 * PostLoadGame cleans the saved list first and then writes the circuit's ID into the members that
 * are left. A set of interacting players decides which connections receive the properties of
 * mPropertyReplicator.
 */
#include "Power/KRCircuit.h"

#include "Buildables/KRBuildableCircuitBridge.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/Canvas.h"
#include "Engine/NetConnection.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRCircuitConnectionComponent.h"
#include "Power/KRCircuitSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCircuit )

void UKRCircuit::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Compared by value, unlike the push-based replicator below, so RegisterCircuit can assign the
	// ID without marking it dirty.
	DOREPLIFETIME( UKRCircuit, mCircuitID );

	FDoRepLifetimeParams Pushed;
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS( UKRCircuit, mPropertyReplicator, Pushed );
}

UWorld* UKRCircuit::GetWorld() const
{
	if( const AActor* const Actor = Cast<AActor>( GetOuter() ) )
	{
		return Actor->GetWorld();
	}
	UE_LOG( LogGame, Warning, TEXT( "%s::GetWorld failed cause no outer found." ), *GetName() );
	return GWorld;
}

void UKRCircuit::BeginDestroy()
{
	mCircuitID = INDEX_NONE;
	mComponents.Empty();
	Super::BeginDestroy();
}

bool UKRCircuit::HasAuthority() const
{
	const AActor* const Actor = Cast<AActor>( GetOuter() );
	UE_CLOG( !Actor, LogGame, Warning, TEXT( "%s::HasAuthority failed cause no outer found." ), *GetName() );
	return Actor && Actor->HasAuthority();
}

AKRCircuitSubsystem* UKRCircuit::GetOwningCircuitSubsystem() const
{
	AKRCircuitSubsystem* const Subsystem = Cast<AKRCircuitSubsystem>( GetOuter() );
	UE_CLOG( !Subsystem, LogGame, Warning, TEXT( "%s::GetCircuitSubsystem failed cause no outer found." ), *GetName() );
	return Subsystem;
}

void UKRCircuit::MarkAsChanged()
{
	// Several marks before a tick lead to a single OnCircuitChanged. The tick clears the flag.
	mHasChanged = true;
	UE_LOG( LogCircuit, Log, TEXT( "%s::MarkAsChanged, circuit '%i' marked as changed." ), *GetName(), mCircuitID );
}

void UKRCircuit::MarkForFullRebuild()
{
	// If the circuit survives its rebuild, RebuildCircuit sets mHasChanged, so OnCircuitChanged
	// follows in the same tick.
	mNeedFullRebuild = true;
	UE_LOG( LogCircuit, Log, TEXT( "%s::MarkForFullRebuild, circuit '%i' marked for full rebuild." ), *GetName(), mCircuitID );
}

bool UKRCircuit::IsTrivial() const
{
	// A circuit with no bridge among its members counts as trivial, and so does an empty one.
	// UpdateChangedCircuits removes trivial circuits.
	return !mComponents.ContainsByPredicate(
		[]( const UKRCircuitConnectionComponent* member ) { return member && Cast<AKRBuildableCircuitBridge>( member->GetOwner() ); } );
}

// ---------------------------------------------------------------------------------------------------------------------
// Interacting players

void UKRCircuit::RegisterInteractingPlayer( AKRCharacterPlayer* player )
{
	mInteractingPlayers.Add( player );
	// The answers of IsPropertyRelevantForConnection depend on this set, so cached ones have to go
	// whenever the set changes.
	mPropertyReplicator.InvalidateRelevantPropertiesCache();
}

void UKRCircuit::UnregisterInteractingPlayer( AKRCharacterPlayer* player )
{
	mInteractingPlayers.Remove( player );
	mPropertyReplicator.InvalidateRelevantPropertiesCache();
}

bool UKRCircuit::IsPropertyRelevantForConnection( UNetConnection* connection, const FProperty* property ) const
{
	// A connection without a controller, or whose pawn is no AKRCharacterPlayer, receives nothing,
	// and neither does a player who is not registered.
	const APlayerController* const Controller = connection ? connection->PlayerController : nullptr;
	AKRCharacterPlayer* const Player = Controller ? Cast<AKRCharacterPlayer>( Controller->GetPawn() ) : nullptr;
	return Player && mInteractingPlayers.Contains( Player );
}

// ---------------------------------------------------------------------------------------------------------------------
// Loading

void UKRCircuit::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	const AKRCircuitSubsystem* const Subsystem = GetOwningCircuitSubsystem();
	if( !Subsystem || mCircuitID == INDEX_NONE || Subsystem->FindCircuit( mCircuitID ) != this )
	{
		// Members would take an ID under which nobody finds this circuit.
		mComponents.Empty();
		return;
	}

	// Nulls have to go first, because the two drop functions dereference the members. Both must
	// finish before the loop below, which claims whatever is still listed.
	const int32 NumMissing = mComponents.Remove( nullptr );
	UE_CLOG( NumMissing > 0, LogSave, Warning, TEXT( "Warning, found %i nullpointers in mComponents during load" ), NumMissing );
	DropDuplicateMembers();
	DropMembersOfOtherCircuits();
	// The saved list may disagree with the saved links, so the next tick walks the links again.
	mNeedFullRebuild = true;

	UE_LOG( LogCircuit, Log, TEXT( "UKRCircuit::PostLoadGame, Circuit '%i' loaded, with %i components." ), mCircuitID, mComponents.Num() );
	for( UKRCircuitConnectionComponent* Member : mComponents )
	{
		UE_LOG( LogCircuit, Log, TEXT( "    Component '%s'" ), *Member->GetDebugName() );
		Member->SetCircuitID( mCircuitID );
	}
}

// Counts how often each member is listed, then drops an entry from the back as long as another
// copy remains in front of it. With [A, A, B], B stays, the A at index 1 goes and B is swapped
// into its place. The swap does no harm, because it moves in an entry that the backward walk has
// already passed. Index 0 is not visited, since nothing lies in front of it.
void UKRCircuit::DropDuplicateMembers()
{
	TMap<const UKRCircuitConnectionComponent*, int32> TimesListed;
	TimesListed.Reserve( mComponents.Num() );
	for( const UKRCircuitConnectionComponent* Member : mComponents )
	{
		++TimesListed.FindOrAdd( Member );
	}
	for( int32 Index = mComponents.Num() - 1; Index > 0; --Index )
	{
		const UKRCircuitConnectionComponent* const Member = mComponents[ Index ];
		if( --TimesListed[ Member ] > 0 )
		{
			UE_LOG( LogCircuit, Warning, TEXT( "UKRCircuit::PostLoadGame, Circuit '%i' contains a duplicate '%s'." ), mCircuitID, *Member->GetDebugName() );
			mComponents.RemoveAtSwap( Index );
		}
	}
}

void UKRCircuit::DropMembersOfOtherCircuits()
{
	// Connections do not save their circuit ID, so one that has an ID was claimed by a circuit that loaded earlier.
	for( int32 Index = mComponents.Num() - 1; Index >= 0; --Index )
	{
		const UKRCircuitConnectionComponent* const Member = mComponents[ Index ];
		if( Member->IsConnected() && Member->GetCircuitID() != mCircuitID ) // A damaged save may list this circuit twice.
		{
			UE_LOG( LogCircuit, Warning, TEXT( "UKRCircuit::PostLoadGame, Circuit '%i' contains '%s' which is also in circuit '%i'." ), mCircuitID,
				*Member->GetDebugName(), Member->GetCircuitID() );
			mComponents.RemoveAtSwap( Index );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Debugging

void UKRCircuit::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos, float indent )
{
	canvas->DisplayDebugManager.DrawString( FString::Printf( TEXT( "Components %i" ), mComponents.Num() ), indent );
}

void UKRCircuit::Debug_LogState() const
{
	UE_LOG( LogGame, Log, TEXT( "UKRCircuit::Debug_LogState, Circuit '%i' with %i components." ), mCircuitID, mComponents.Num() );
	for( const UKRCircuitConnectionComponent* Member : mComponents )
	{
		UE_LOG( LogGame, Log, TEXT( "    Component '%s'" ), Member ? *Member->GetDebugName() : TEXT( "null" ) );
	}
}
