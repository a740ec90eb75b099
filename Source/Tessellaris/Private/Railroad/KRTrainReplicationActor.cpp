/*
 * Carries a train's vehicles and its last simulation state from the server to the clients. The
 * server announces the actor when play begins and again when it ends, and writes the state, which
 * replication then brings to the clients. Clients stamp each state they receive with their own
 * clock.
 */
#include "Railroad/KRTrainReplicationActor.h"

#include "Components/SceneComponent.h"
#include "Engine/World.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRRailroadVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTrainReplicationActor )

FOnTrainReplicationActorEvent AKRTrainReplicationActor::OnAdded;
FOnTrainReplicationActorEvent AKRTrainReplicationActor::OnRemoved;

// The time is not sent along: the receiver sets it on arrival.
bool FTrainReplicatedSimulationData::NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success )
{
	AKRRailroadVehicle::SerializeReference( ar, FirstVehicle );
	FirstVehiclePosition.NetSerialize( ar, map, out_success );
	ar << Velocity;
	out_success = true;
	return true;
}

AKRTrainReplicationActor::AKRTrainReplicationActor()
{
	bReplicates = true;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	RootComponent->SetMobility( EComponentMobility::Movable );
}

void AKRTrainReplicationActor::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRTrainReplicationActor, mVehicles );
	DOREPLIFETIME( AKRTrainReplicationActor, mLastServerSimulationState );
}

void AKRTrainReplicationActor::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		OnAdded.Broadcast( this );
	}
}

void AKRTrainReplicationActor::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( HasAuthority() )
	{
		OnRemoved.Broadcast( this );
	}
	// The list is emptied before the broadcast, so that client listeners find no vehicles left.
	mVehicles.Empty();
	if( !HasAuthority() )
	{
		mOnVehiclesChanged.Broadcast();
	}
	Super::EndPlay( endPlayReason );
}

void AKRTrainReplicationActor::SetLastServerSimulationState( const FTrainReplicatedSimulationData& state )
{
	check( HasAuthority() );
	mLastServerSimulationState = state;
}

// World time differs between server and client, so the arrival is noted in local time, which can
// be compared with the client's later times.
void AKRTrainReplicationActor::OnRep_LastServerSimulationState() { mLastServerSimulationState.ServerTime = GetWorld()->GetTimeSeconds(); }
