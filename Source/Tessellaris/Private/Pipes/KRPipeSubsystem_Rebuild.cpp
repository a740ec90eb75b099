#include "Pipes/KRPipeSubsystem.h"

#include "Buildables/KRBuildable.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Pipes/KRPipeNetwork.h"

static bool IsDismantled( const IKRFluidIntegrantInterface* integrant )
{
	const AKRBuildable* const Buildable = Cast<AKRBuildable>( integrant->_getUObject() );
	return Buildable && Buildable->GetIsDismantled();
}

/** Returns the integrants that can be reached from the start and have not been visited, depth first, and marks them as visited. */
static TArray<IKRFluidIntegrantInterface*> WalkFluidIntegrants( IKRFluidIntegrantInterface* start, TSet<IKRFluidIntegrantInterface*>& visited )
{
	TArray<IKRFluidIntegrantInterface*> Reached;
	TArray<IKRFluidIntegrantInterface*> Stack = { start };
	while( !Stack.IsEmpty() )
	{
		IKRFluidIntegrantInterface* const Integrant = Stack.Pop( EAllowShrinking::No );
		bool WasVisited = false;
		visited.Add( Integrant, &WasVisited );
		if( WasVisited )
		{
			continue;
		}
		const TArray<UKRPipeConnectionComponent*> Connections = Integrant->GetPipeConnections();
		if( Connections.IsEmpty() )
		{
			continue; // Only a damaged save can list an object that never began play.
		}
		Reached.Add( Integrant );
		for( const UKRPipeConnectionComponent* const Connection : Connections )
		{
			const UKRPipeConnectionComponent* const Partner = Connection->IsConnected() ? Connection->GetPipeConnection() : nullptr;
			if( Partner && Partner->GetFluidIntegrant() )
			{
				Stack.Add( Partner->GetFluidIntegrant() );
			}
		}
	}
	return Reached;
}

/** Divides the members, and all that is linked to them, into connected parts. A part is walked from an open end if it has one among the members. */
static TArray<TArray<IKRFluidIntegrantInterface*>> FindConnectedFluidParts( const TArray<IKRFluidIntegrantInterface*>& members )
{
	TArray<TArray<IKRFluidIntegrantInterface*>> Parts;
	TSet<IKRFluidIntegrantInterface*> Visited;
	Visited.Reserve( members.Num() );
	for( const bool OnlyOpenEnds : { true, false } )
	{
		for( IKRFluidIntegrantInterface* const Member : members )
		{
			if( !Visited.Contains( Member ) && ( !OnlyOpenEnds || Member->IsOpenEndOfNetwork() ) )
			{
				Parts.Add( WalkFluidIntegrants( Member, Visited ) );
			}
		}
	}
	Parts.RemoveAll( []( const TArray<IKRFluidIntegrantInterface*>& part ) { return part.IsEmpty(); } );
	return Parts;
}

void AKRPipeSubsystem::RebuildMarkedPipeNetworks()
{
	if( GetWorld()->bIsTearingDown || IsActorBeingDestroyed() )
	{
		return;
	}
	// A rebuild marks the networks that it takes members from, so a second round may be needed.
	TArray<int32> MarkedIDs;
	do
	{
		MarkedIDs.Reset();
		for( const auto& Entry : mNetworks )
		{
			if( Entry.Value && Entry.Value->NeedFullRebuild() )
			{
				MarkedIDs.Add( Entry.Key );
			}
		}
		UE_CLOG( !MarkedIDs.IsEmpty(), LogPipes, Log, TEXT( "Tick, rebuilding %i pipe networks." ), MarkedIDs.Num() );
		for( int32 Index = MarkedIDs.Num() - 1; Index >= 0; --Index )
		{
			RebuildPipeNetwork( MarkedIDs[ Index ] );
		}
	} while( !MarkedIDs.IsEmpty() );
}

void AKRPipeSubsystem::RebuildPipeNetwork( int32 networkID )
{
	AKRPipeNetwork* const Network = FindPipeNetwork( networkID );
	check( Network );
	UE_LOG( LogPipes, Log, TEXT( "Tick, rebuilding network '%i' with %i integrants." ), networkID, Network->NumFluidIntegrants() );

	Network->ForgetFluidIntegrants( {} );
	// A dismantled building has no links any more. As a part of its own it would keep the network, and all others would get a new id.
	for( IKRFluidIntegrantInterface* const Dismantled : Network->GetFluidIntegrants().FilterByPredicate( &IsDismantled ) )
	{
		Network->RemoveFluidIntegrant( Dismantled );
	}
	TArray<TArray<IKRFluidIntegrantInterface*>> Parts = FindConnectedFluidParts( Network->GetFluidIntegrants() );
	if( Parts.IsEmpty() )
	{
		Network->RemoveAllFluidIntegrants();
		RemovePipeNetwork( networkID );
		return;
	}

	// The part that was found last keeps the network.
	TArray<IKRFluidIntegrantInterface*> Remaining = Parts.Pop();
	for( TArray<IKRFluidIntegrantInterface*>& Part : Parts )
	{
		AKRPipeNetwork* const NewNetwork = FindPipeNetwork( CreatePipeNetwork() );
		UE_LOG( LogPipes, Log, TEXT( "Tick, break out %i integrants to a new network '%i'." ), Part.Num(), NewNetwork->GetPipeNetworkID() );
		NewNetwork->TryPropagateFluidDescriptorFrom( Network );
		AssignToPipeNetwork( *NewNetwork, MoveTemp( Part ), *Network );
	}

	UE_CLOG( Remaining.Num() > Network->NumFluidIntegrants(), LogPipes, Log,
		TEXT( "Tick, network '%i' has %i reachable integrants but %i listed. This can happen after a load." ), networkID, Remaining.Num(),
		Network->NumFluidIntegrants() );
	UE_LOG( LogPipes, Log, TEXT( "Tick, re-adding %i integrants to network '%i'." ), Remaining.Num(), networkID );
	AssignToPipeNetwork( *Network, MoveTemp( Remaining ), *Network );
}

void AKRPipeSubsystem::AssignToPipeNetwork( AKRPipeNetwork& network, TArray<IKRFluidIntegrantInterface*> integrants, const AKRPipeNetwork& rebuiltNetwork )
{
	TMap<AKRPipeNetwork*, TSet<IKRFluidIntegrantInterface*>> TakenFromOthers;
	for( IKRFluidIntegrantInterface* const Integrant : integrants )
	{
		AKRPipeNetwork* const Former = FindPipeNetwork( Integrant->GetIntegrantNetworkID() );
		if( Former && Former != &network && Former != &rebuiltNetwork )
		{
			TakenFromOthers.FindOrAdd( Former ).Add( Integrant );
		}
	}
	for( const auto& Entry : TakenFromOthers )
	{
		// Without a type, the fluid that the new members bring along would turn into whatever is pushed next.
		if( !network.ShouldRunSimulation() )
		{
			network.TryPropagateFluidDescriptorFrom( Entry.Key );
		}
		Entry.Key->ForgetFluidIntegrants( Entry.Value );
	}

	network.ReplaceFluidIntegrants( MoveTemp( integrants ) );
	network.OnFullRebuildCompleted();
}

void AKRPipeSubsystem::VerifyFluidIntegrants()
{
	TSet<IKRFluidIntegrantInterface*> Listed;
	for( const auto& Entry : mNetworks )
	{
		Listed.Append( Entry.Value->GetFluidIntegrants() );
	}

	for( const TWeakObjectPtr<UObject>& Object : TArray<TWeakObjectPtr<UObject>>( MoveTemp( mIntegrantsToVerify ) ) )
	{
		IKRFluidIntegrantInterface* const Integrant = Cast<IKRFluidIntegrantInterface>( Object.Get() );
		if( !Integrant || Listed.Contains( Integrant ) || IsDismantled( Integrant ) )
		{
			continue;
		}
		AKRPipeNetwork* const Network = FindPipeNetwork( CreatePipeNetwork() );
		UE_LOG( LogPipes, Warning, TEXT( "'%s' has the network id '%i', but no such network holds it. It gets the new network '%i'." ), *Object->GetName(),
			Integrant->GetIntegrantNetworkID(), Network->GetPipeNetworkID() );

		// The stale id may by chance be that of an unrelated network, so the members are set without looking at their ids.
		Network->ReplaceFluidIntegrants( WalkFluidIntegrants( Integrant, Listed ) );
	}
}
