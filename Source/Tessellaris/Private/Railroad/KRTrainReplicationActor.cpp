#include "Railroad/KRTrainReplicationActor.h"

#include "Components/SceneComponent.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRRailroadVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRTrainReplicationActor)

FOnTrainReplicationActorEvent AKRTrainReplicationActor::OnAdded;
FOnTrainReplicationActorEvent AKRTrainReplicationActor::OnRemoved;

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
	mVehicles.Empty();
	Super::EndPlay( endPlayReason );
}
