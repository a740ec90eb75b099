/*
 * Represents one end point in a network of wires and hidden connections, and remembers the ID of
 * the circuit it belongs to. Hidden connections are kept in the lists of both partners, and adding
 * or removing one tells the subsystem, which then extends, merges or rebuilds circuits. The wire
 * functions just maintain the wire list and notify listeners, leaving circuit membership
 * untouched. The subsystem writes membership back through SetCircuitID, which also passes it on to
 * clients.
 */
#include "Power/KRCircuitConnectionComponent.h"

#include "Buildables/KRBuildableWire.h"
#include "Engine/Canvas.h"
#include "KRLogCategories.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRCircuit.h"
#include "Power/KRCircuitSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCircuitConnectionComponent )

UKRCircuitConnectionComponent::UKRCircuitConnectionComponent()
{
	SetIsReplicatedByDefault( true );
	SetNetAddressable();
}

void UKRCircuitConnectionComponent::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	FDoRepLifetimeParams Pushed;
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS_FAST( UKRCircuitConnectionComponent, mCircuitID, Pushed );
	DOREPLIFETIME_WITH_PARAMS_FAST( UKRCircuitConnectionComponent, mWires, Pushed );
	DOREPLIFETIME_WITH_PARAMS_FAST( UKRCircuitConnectionComponent, mNumWiresConnected, Pushed );
}

void UKRCircuitConnectionComponent::OnComponentDestroyed( bool isDestroyingHierarchy )
{
	const int32 NumMissing = mHiddenConnections.Remove( nullptr );
	UE_CLOG( NumMissing > 0, LogCircuit, Warning, TEXT( "%s::OnComponentDestroyed, %i nulled hidden connections removed." ), *GetDebugName(), NumMissing );
	// Hidden links have to go while this connection still has its circuit ID. After
	// RemoveComponent the ID would be INDEX_NONE, and DisconnectComponents would turn the pair
	// away because the IDs differ, without releasing partners that have no links left.
	ClearHiddenConnections();

	if( AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( GetWorld() ) )
	{
		Subsystem->RemoveComponent( this );
	}
	else
	{
		UE_LOG( LogCircuit, Verbose, TEXT( "%s::OnComponentDestroyed, No subsystem found, nothing to clean up." ), *GetDebugName() );
	}
	Super::OnComponentDestroyed( isDestroyingHierarchy );
}

void UKRCircuitConnectionComponent::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// Content may have destroyed a wire or a partner before its own connections were restored, so that it could not leave this one.
	const auto IsGone = []( const UObject* object ) { return !::IsValid( object ); };
	const int32 NumMissingWires = mWires.RemoveAll( IsGone );
	UE_CLOG( NumMissingWires > 0, LogSave, Warning, TEXT( "Warning, found %i nullpointers in mWires during load" ), NumMissingWires );
	const int32 NumMissingPartners = mHiddenConnections.RemoveAll( IsGone );
	UE_CLOG( NumMissingPartners > 0, LogSave, Warning, TEXT( "Warning, found %i nullpointers in mHiddenConnections during load" ), NumMissingPartners );
	// The count is derived from the cleaned list, so the two agree after loading. As a uint8 it
	// holds at most 255.
	mNumWiresConnected = static_cast<uint8>( mWires.Num() );
}

FString UKRCircuitConnectionComponent::GetDebugName() const
{
	return FString::Printf( TEXT( "%s::%s" ), GetOwner() ? *GetOwner()->GetName() : TEXT( "None" ), *GetName() );
}

void UKRCircuitConnectionComponent::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) const
{
	canvas->DisplayDebugManager.DrawString( FString::Printf( TEXT( "%s: Circuit %d, Wires %d/%d, Hidden %d" ), *GetDebugName(), mCircuitID, GetNumConnections(),
		mMaxNumConnectionLinks, GetNumHiddenConnections() ) );
	YPos += YL;
}

// Changes the ID but not the member list of the circuit, which callers must keep in step. Without
// authority the call does nothing, and clients receive the ID by replication.
void UKRCircuitConnectionComponent::SetCircuitID( int32 circuitID )
{
	if( OwnerHasAuthority() )
	{
		GetOwner()->ForceNetUpdate();
		mCircuitID = circuitID;
		MARK_PROPERTY_DIRTY_FROM_NAME( UKRCircuitConnectionComponent, mCircuitID, this );
		// Replication calls this on clients alone, so the server has to call it by hand.
		OnRep_CircuitIDChanged();
	}
}

void UKRCircuitConnectionComponent::OnRep_CircuitIDChanged()
{
	OnCircuitIDChanged();
	ReceiveOnCircuitIDChanged();
}

// ---------------------------------------------------------------------------------------------------------------------
// Wires

void UKRCircuitConnectionComponent::AddConnection( AKRBuildableWire* wire )
{
	check( wire );
	mWires.AddUnique( wire );
	// Listeners are notified even if AddUnique found the wire already listed.
	OnWiresChanged();
}

void UKRCircuitConnectionComponent::RemoveConnection( AKRBuildableWire* wire )
{
	check( wire );
	mWires.Remove( wire );
	OnWiresChanged();
}

void UKRCircuitConnectionComponent::OnWiresChanged()
{
	mNumWiresConnected = static_cast<uint8>( mWires.Num() );
	// Both properties are push-based, so without these marks clients would keep the old wires.
	MARK_PROPERTY_DIRTY_FROM_NAME( UKRCircuitConnectionComponent, mWires, this );
	MARK_PROPERTY_DIRTY_FROM_NAME( UKRCircuitConnectionComponent, mNumWiresConnected, this );
	OnConnectionChanged.Broadcast( this );
	FlushOwnerNetDormancy();
}

// Appends without clearing, which lets WalkCircuitNetwork pass its stack. Two wires to the same
// connection yield it twice.
void UKRCircuitConnectionComponent::GetConnections( TArray<UKRCircuitConnectionComponent*>& out_connections ) const
{
	for( const AKRBuildableWire* Wire : mWires )
	{
		if( UKRCircuitConnectionComponent* const Opposite = IsValid( Wire ) ? Wire->GetOppositeConnection( this ) : nullptr )
		{
			out_connections.Add( Opposite );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Hidden connections

void UKRCircuitConnectionComponent::AddHiddenConnection( UKRCircuitConnectionComponent* other )
{
	check( other );
	if( other == this )
	{
		UE_LOG( LogCircuit, Warning, TEXT( "%s::AddHiddenConnection, Tried to connect to self." ), *GetDebugName() );
		return;
	}
	// Both lists are updated before the subsystem is called, because it counts links to decide
	// whether a rebuild is needed.
	mHiddenConnections.AddUnique( other );
	other->mHiddenConnections.AddUnique( this );

	if( AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( GetWorld() ) )
	{
		Subsystem->ConnectComponents( this, other );
	}
	else
	{
		UE_LOG( LogCircuit, Warning, TEXT( "%s::AddHiddenConnection, No subsystem found." ), *GetDebugName() );
	}
}

void UKRCircuitConnectionComponent::RemoveHiddenConnection( UKRCircuitConnectionComponent* other )
{
	check( other );
	// The link must be gone from both ends first. DisconnectComponents releases an end at once if
	// it has no links left, and the rebuild it asks for walks what remains.
	mHiddenConnections.Remove( other );
	other->mHiddenConnections.Remove( this );
	if( !IsConnected() && !other->IsConnected() )
	{
		return; // Connections that reach no machine have no circuit to leave.
	}
	if( AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( GetWorld() ) )
	{
		Subsystem->DisconnectComponents( this, other );
	}
	else
	{
		UE_LOG( LogCircuit, Verbose, TEXT( "%s::RemoveHiddenConnection, No subsystem found." ), *GetDebugName() );
	}
}

void UKRCircuitConnectionComponent::ClearHiddenConnections()
{
	mHiddenConnections.Remove( nullptr );
	while( !mHiddenConnections.IsEmpty() )
	{
		// Each call takes the last entry out of this list, so the loop ends. Nulls were removed
		// above because RemoveHiddenConnection does not accept them.
		RemoveHiddenConnection( mHiddenConnections.Last() );
	}
}
