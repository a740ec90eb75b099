/*
 * Lets a client fetch the segments and items of conveyor chains from the server by RPC. The client
 * remembers which chains it asked for and asks again after each response until none is owed,
 * because one response may hold only part of them. The server filters each request and answers one
 * of each kind per frame, keeping the latest surplus one for the next tick. The chain data does
 * not pass through these functions: the RPC structs write and apply it while they are serialized,
 * before the body of the response runs.
 */
#include "Conveyors/KRConveyorChainRemoteCallObject.h"

#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "Engine/NetConnection.h"
#include "Engine/World.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorChainRemoteCallObject )

static void RememberRequestedChains( TSet<TWeakObjectPtr<AKRConveyorChainActor>>& out_requested, const UKRConveyorChainRemoteCallObject::FChainList& chains )
{
	// Replaces whatever was owed before. Weak pointers allow a chain to be destroyed while the
	// answer is on its way.
	out_requested.Empty( chains.Num() );
	for( AKRConveyorChainActor* const Chain : chains )
	{
		out_requested.Add( Chain );
	}
}

static UKRConveyorChainRemoteCallObject::FChainList GetSurvivingChains( const TSet<TWeakObjectPtr<AKRConveyorChainActor>>& requested )
{
	// The order matters, since the server resumes a cut chain only if it comes first. If A, B and
	// C were asked for and B was cut, A has left the set by now, and B leads the next request.
	UKRConveyorChainRemoteCallObject::FChainList Chains;
	for( const TWeakObjectPtr<AKRConveyorChainActor>& Chain : requested )
	{
		if( Chain.IsValid() )
		{
			Chains.Add( Chain.Get() );
		}
	}
	return Chains;
}

void UKRConveyorChainRemoteCallObject::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// COND_InitialOnly sends this field with the object's first replication and not again.
	DOREPLIFETIME_CONDITION( UKRConveyorChainRemoteCallObject, mForceNetField_UKRConveyorChainRemoteCallObject, COND_InitialOnly );
}

// ---------------------------------------------------------------------------------------------------------------------
// Client

void UKRConveyorChainRemoteCallObject::RequestSegments( FChainList chains )
{
	RememberRequestedChains( RequestedSegmentChainActors, chains );
	HasPendingSegmentClientRequest = true;

	FConveyorChainSegmentRPCData Request;
	Request.ChainActors = MoveTemp( chains );
	Request.ChainRCO = this;
	Server_RequestChainSegmentData( Request );
}

void UKRConveyorChainRemoteCallObject::RequestItems( FChainList chains )
{
	RememberRequestedChains( RequestedItemChainActors, chains );
	HasPendingItemClientRequest = true;

	FConveyorChainItemRPCData Request;
	Request.ChainActors = MoveTemp( chains );
	Request.ChainRCO = this;
	Request.ChainSubsystem = AKRConveyorChainSubsystem::Get( GetWorld() );
	Request.PlayerController = GetOwnerPlayerController();
	Server_RequestChainItemUpdate( Request );
}

// Both ask again even if all owed chains have been destroyed. That request tells the server to forget a chain that it had to cut.

void UKRConveyorChainRemoteCallObject::Client_RespondChainSegmentData_Implementation( FConveyorChainSegmentRPCData segmentData )
{
	// Finished chains were taken out of the set while the response was being read, so what is left
	// is still owed.
	if( !RequestedSegmentChainActors.IsEmpty() )
	{
		RequestSegments( GetSurvivingChains( RequestedSegmentChainActors ) );
	}
}

void UKRConveyorChainRemoteCallObject::Client_RespondChainItemUpdate_Implementation( FConveyorChainItemRPCData chainData )
{
	if( !RequestedItemChainActors.IsEmpty() )
	{
		RequestItems( GetSurvivingChains( RequestedItemChainActors ) );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Server

UNetConnection* UKRConveyorChainRemoteCallObject::GetOwnerConnection() const
{
	const AKRPlayerController* const Owner = GetOwnerPlayerController();
	return Owner ? Owner->GetNetConnection() : nullptr;
}

UKRConveyorChainRemoteCallObject::FChainList UKRConveyorChainRemoteCallObject::FilterRequestedChains( const FChainList& chains ) const
{
	// A chain forgets a connection when its channel closes. Without a channel, it would record deltas for that connection for ever.
	UNetConnection* const Connection = GetOwnerConnection();
	FChainList Accepted;
	TSet<const AKRConveyorChainActor*> Seen;
	for( AKRConveyorChainActor* const Chain : chains )
	{
		// Repeats are dropped, but the client's order is kept for the sake of a cut chain at its
		// front.
		if( IsValid( Chain ) && Chain->GetChainSubsystem() && Connection && Connection->FindActorChannelRef( Chain ) && !Seen.Contains( Chain ) )
		{
			Seen.Add( Chain );
			Accepted.Add( Chain );
		}
	}
	return Accepted;
}

void UKRConveyorChainRemoteCallObject::Server_RequestChainSegmentData_Implementation( FConveyorChainSegmentRPCData segmentData )
{
	RespondOrDefer( SegmentResponseLimit, &UKRConveyorChainRemoteCallObject::RespondWithSegments, segmentData.ChainActors );
}

void UKRConveyorChainRemoteCallObject::Server_RequestChainItemUpdate_Implementation( FConveyorChainItemRPCData chainData )
{
	check( RequestedItemChainActors.IsEmpty() );
	RespondOrDefer( ItemResponseLimit, &UKRConveyorChainRemoteCallObject::RespondWithItems, chainData.ChainActors );
}

void UKRConveyorChainRemoteCallObject::RespondOrDefer( FResponseLimit& limit, FRespondFunction respond, const FChainList& requestedChains )
{
	// An honest client waits for each response before it asks again, so it never loses a request here.
	if( limit.HasRespondedThisFrame )
	{
		// A newer surplus request replaces the stored one. Of three requests in a frame, the first
		// is answered at once, the second is overwritten and the third is answered on the next
		// tick.
		RememberRequestedChains( limit.DeferredRequest.Emplace(), requestedChains );
		return;
	}
	limit.HasRespondedThisFrame = true;
	// The lambda holds limit by reference, so limit must be a member of this object. The weak
	// binding keeps the lambda from running once the object is gone.
	GetWorld()->GetTimerManager().SetTimerForNextTick( FTimerDelegate::CreateWeakLambda( this,
		[ this, &limit, respond ]
		{
			limit.HasRespondedThisFrame = false;
			if( limit.DeferredRequest.IsSet() && GetOwnerConnection() )
			{
				// The chains are copied out before the reset. The call then sets the flag and a
				// timer again, so the deferred answer counts as the one for this frame.
				const FChainList Chains = GetSurvivingChains( limit.DeferredRequest.GetValue() );
				limit.DeferredRequest.Reset();
				RespondOrDefer( limit, respond, Chains );
			}
		} ) );
	( this->*respond )( FilterRequestedChains( requestedChains ) );
}

void UKRConveyorChainRemoteCallObject::RespondWithSegments( FChainList chains )
{
	// Only the list is filled in here; NetSerialize calls WriteSegmentResponse through ChainRCO.
	// An empty list is sent too, which tells the client that no chain is left half sent.
	FConveyorChainSegmentRPCData Response;
	Response.ChainActors = MoveTemp( chains );
	Response.ChainRCO = this;
	Response.IsServerResponse = true;
	Client_RespondChainSegmentData( Response );
}

void UKRConveyorChainRemoteCallObject::RespondWithItems( FChainList chains )
{
	FConveyorChainItemRPCData Response;
	Response.ChainActors = MoveTemp( chains );
	Response.ChainRCO = this;
	// Item classes travel as indices that the subsystem resolves, so the payload needs it at both
	// ends.
	Response.ChainSubsystem = AKRConveyorChainSubsystem::Get( GetWorld() );
	Response.PlayerController = GetOwnerPlayerController();
	Response.IsServerResponse = true;
	Client_RespondChainItemUpdate( Response );
}
