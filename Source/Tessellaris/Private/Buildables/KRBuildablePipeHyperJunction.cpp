/*
 * Guides players through a junction in which several splines, the JunctionPaths, each join two
 * connections. On entry one path is chosen and its index is written to the pipe data, and the
 * later travel methods read that index to find their spline. The choice comes from the player's
 * history or else from the default route. Labels and default routes are kept in
 * ConnectionInfoList, which holds only edited connections; the others get generated values. Edits
 * are made on the authority and replicated to clients.
 */
#include "Buildables/KRBuildablePipeHyperJunction.h"

#include "Buildables/KRPipeHyperWay.h"
#include "Character/KRCharacterPlayer.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePipeHyperJunction )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipeHyperJunctionConnectionInfo )

static FPipeHyperWay GetWayOfJunctionPath( const FKRPipeHyperJunctionPath& path ) { return { *path.SplineComponent, path.Connection0, path.Connection1 }; }

static void SetJunctionRoute( IKRPipeHyperInterface::FPipeData& pipeData, int32 pathIndex )
{
	// Gives the pipe data the junction's own type, which GetWayOf insists on when it reads the
	// index back.
	pipeData.InitializeAs<FKRPipeHyperJunctionPipeData>()->TravelRouteIndex = pathIndex;
}

void AKRBuildablePipeHyperJunction::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Only edited entries travel over the network; default labels are worked out on each machine.
	DOREPLIFETIME( AKRBuildablePipeHyperJunction, ConnectionInfoList );
}

// --- Travelling ---

IKRPipeHyperInterface::FExits AKRBuildablePipeHyperJunction::GetPossibleConnectionsToTransitionThrough(
	AKRCharacterPlayer* charPlayer, UKRPipeConnectionComponentBase* connectionEnteredThrough ) const
{
	FExits Exits;
	for( const FKRPipeHyperJunctionPath& Path : JunctionPaths )
	{
		Exits.Append( GetWayOfJunctionPath( Path ).GetExits( connectionEnteredThrough ) );
	}
	return Exits;
}

EPipeHyperEnterResult AKRBuildablePipeHyperJunction::OnPipeEnterReal(
	AKRCharacterPlayer* charPlayer, UKRPipeConnectionComponentBase* connectionEnteredThrough, FPipeData& out_pipeData, const FPipeData& predictedPipeData )
{
	const FKRPipeHyperJunctionPipeData* const Predicted = predictedPipeData.Cast<FKRPipeHyperJunctionPipeData>();
	// A simulated player follows the route that was predicted for it rather than choosing again,
	// as a new choice could differ. An index outside JunctionPaths is ignored and a route is
	// chosen normally.
	if( Predicted && charPlayer->GetLocalRole() == ROLE_SimulatedProxy && JunctionPaths.IsValidIndex( Predicted->TravelRouteIndex ) )
	{
		SetJunctionRoute( out_pipeData, Predicted->TravelRouteIndex );
		return EPipeHyperEnterResult::PHER_Enter;
	}

	const UKRPipeConnectionComponentBase* const Entry = connectionEnteredThrough;
	const UKRPipeConnectionComponentBase* const Chosen = charPlayer->GetHyperTubeJunctionOutputConnectionFromHistory( connectionEnteredThrough );
	// The choice in the player's history may belong to another junction, so it counts only if its
	// owner is this one. Otherwise the default output is taken, which may be null.
	const UKRPipeConnectionComponentBase* const Exit = Chosen && Chosen->GetOwner() == this ? Chosen : GetDefaultOutputConnection( connectionEnteredThrough );
	// A path serves both directions, so its ends are compared both ways round. If several paths
	// join the same two connections, the last one is taken.
	const int32 Index = JunctionPaths.FindLastByPredicate( [ Entry, Exit ]( const FKRPipeHyperJunctionPath& path )
		{ return ( path.Connection0 == Entry && path.Connection1 == Exit ) || ( path.Connection0 == Exit && path.Connection1 == Entry ); } );
	// A connection without any exit ends up here with a null exit, and the player is sent back.
	if( Index == INDEX_NONE )
	{
		UE_LOG( LogGame, Warning, TEXT( "Junction %s does not have a valid path from connection %s to connection %s" ), *GetPathName(), *GetNameSafe( Entry ),
			*GetNameSafe( Exit ) );
		return EPipeHyperEnterResult::PHER_Reverse;
	}
	SetJunctionRoute( out_pipeData, Index );
	return EPipeHyperEnterResult::PHER_Enter;
}

bool AKRBuildablePipeHyperJunction::FindDistanceClosestToWorldLocation(
	AKRCharacterPlayer* charPlayer, const FVector& location, const FVector& velocity, FPipeData& out_pipeData, float& out_distance ) const
{
	// Tries every path and keeps the one whose nearest point is closest to the location. The
	// outputs are overwritten at each improvement, so they always belong to the same path.
	float NearestGap = MAX_flt;
	for( int32 Index = 0; Index < JunctionPaths.Num(); ++Index )
	{
		const USplineComponent& Spline = *JunctionPaths[ Index ].SplineComponent;
		const float Distance = Spline.FindDistanceClosestToWorldLocation( location );
		const float Gap = static_cast<float>( FVector::Dist( location, Spline.GetWorldLocationAtDistanceAlongSpline( Distance ) ) );
		// Equal gaps go to the later path: gaps of 120, 40 and 40 select index 2.
		if( Gap <= NearestGap )
		{
			NearestGap = Gap;
			out_distance = Distance;
			SetJunctionRoute( out_pipeData, Index );
		}
	}
	// Without paths this is false, and the outputs are left as they came in.
	return !JunctionPaths.IsEmpty();
}

float AKRBuildablePipeHyperJunction::GetLengthAlongPipe( AKRCharacterPlayer* charPlayer, const FPipeData& pipeData )
{
	return GetWayOf( pipeData ).Spline.GetSplineLength();
}

void AKRBuildablePipeHyperJunction::GetLocationAndRotationAlongPipe(
	AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float distance, FVector& out_location, FVector& out_direction )
{
	GetWayOf( pipeData ).GetLocationAndDirection( distance, out_location, out_direction );
}

UKRPipeConnectionComponentBase* AKRBuildablePipeHyperJunction::GetConnectionToTransitThrough(
	AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float distance, float& out_exitOffset )
{
	return GetWayOf( pipeData ).GetEndAt( distance );
}

FPipeHyperWay AKRBuildablePipeHyperJunction::GetWayOf( const FPipeData& pipeData ) const
{
	// Works only with data set by OnPipeEnterReal or FindDistanceClosestToWorldLocation. Data of
	// another type or without a value fails the checked cast.
	return GetWayOfJunctionPath( JunctionPaths[ pipeData.CastChecked<FKRPipeHyperJunctionPipeData>()->TravelRouteIndex ] );
}

// --- Labels and default routes ---

int32 AKRBuildablePipeHyperJunction::FindEditedInfo( const UKRPipeConnectionComponentBase* connection ) const
{
	return ConnectionInfoList.FindLastByPredicate( [ connection ]( const FKRPipeHyperJunctionConnectionInfo& info ) { return info.Connection == connection; } );
}

FKRPipeHyperJunctionConnectionInfo AKRBuildablePipeHyperJunction::GetConnectionInfo( UKRPipeConnectionComponentBase* connection ) const
{
	// An edited entry replaces the defaults completely, its label included.
	if( const int32 Index = FindEditedInfo( connection ); Index != INDEX_NONE )
	{
		return ConnectionInfoList[ Index ];
	}
	// The label number comes from the component name and starts at 1: "Connection0" leaves "0" and
	// becomes 1. A name that leaves no leading number counts as 0 and also becomes 1.
	const int32 Number = FCString::Atoi( *connection->GetName().Replace( TEXT( "Connection" ), TEXT( "" ), ESearchCase::IgnoreCase ) ) + 1;

	FKRPipeHyperJunctionConnectionInfo Info = DefaultConnectionInfo;
	Info.Connection = connection;
	// The default label is a pattern, so "Exit {0}" with number 2 reads "Exit 2".
	Info.ConnectionLabel = FText::Format( DefaultConnectionInfo.ConnectionLabel, Number );
	return Info;
}

TArray<FKRPipeHyperJunctionConnectionInfo> AKRBuildablePipeHyperJunction::GetConnectionInfoList() const
{
	TArray<FKRPipeHyperJunctionConnectionInfo> Infos;
	// Lists every pipe connection on the actor, whether or not a path uses it.
	for( UKRPipeConnectionComponentBase* const Connection : TInlineComponentArray<UKRPipeConnectionComponentBase*>( this ) )
	{
		Infos.Add( GetConnectionInfo( Connection ) );
	}
	return Infos;
}

TArray<FKRPipeHyperJunctionConnectionInfo> AKRBuildablePipeHyperJunction::GetConnectionInfoListForConnection( UKRPipeConnectionComponentBase* connection ) const
{
	TArray<FKRPipeHyperJunctionConnectionInfo> Infos;
	// No player is needed, because the junction's exits do not depend on who is travelling.
	for( const auto& Exit : GetPossibleConnectionsToTransitionThrough( nullptr, connection ) )
	{
		Infos.Add( GetConnectionInfo( Exit.Key ) );
	}
	return Infos;
}

UKRPipeConnectionComponentBase* AKRBuildablePipeHyperJunction::GetDefaultOutputConnection( UKRPipeConnectionComponentBase* connectionEnteredThrough ) const
{
	const TArray<FKRPipeHyperJunctionConnectionInfo> Exits = GetConnectionInfoListForConnection( connectionEnteredThrough );
	if( Exits.IsEmpty() )
	{
		return nullptr;
	}
	// If several exits are marked as default, the last one wins, and if none is marked, the last
	// exit is used. A connection with exits therefore always has a default output.
	const int32 Index = Exits.FindLastByPredicate( []( const FKRPipeHyperJunctionConnectionInfo& info ) { return info.bDefaultRoute; } );
	return Index != INDEX_NONE ? Exits[ Index ].Connection : Exits.Last().Connection;
}

void AKRBuildablePipeHyperJunction::UpdateConnectionInfo( const FKRPipeHyperJunctionConnectionInfo& connectionInfo )
{
	// A change made on a client would never reach the authority, so it is dropped without a
	// message.
	if( !HasAuthority() )
	{
		return;
	}
	if( !connectionInfo.Connection || connectionInfo.Connection->GetOwner() != this )
	{
		UE_LOG( LogGame, Warning, TEXT( "Attempted to add a new connection info to junction with an invalid connection %s!" ),
			*GetPathNameSafe( connectionInfo.Connection ) );
		return;
	}

	// Replaces the existing entry or appends a new one, which keeps one entry per connection. The
	// new entry is copied whole, so callers must fill in every field, not just the changed one.
	const int32 Index = FindEditedInfo( connectionInfo.Connection );
	( Index != INDEX_NONE ? ConnectionInfoList[ Index ] : ConnectionInfoList.AddDefaulted_GetRef() ) = connectionInfo;
	// The replication callback runs on clients, so listeners on the authority are told here.
	OnConnectionInfoChanged.Broadcast( connectionInfo );
	// Asks for replication soon instead of at the next regular update.
	ForceNetUpdate();
}

void AKRBuildablePipeHyperJunction::OnRep_ConnectionInfoList()
{
	// The callback does not say which entry changed, so all of them are announced. Listeners must
	// cope with entries that are the same as before.
	for( const FKRPipeHyperJunctionConnectionInfo& Info : ConnectionInfoList )
	{
		OnConnectionInfoChanged.Broadcast( Info );
	}
}
