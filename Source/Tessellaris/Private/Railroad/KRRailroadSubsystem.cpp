#include "Railroad/KRRailroadSubsystem.h"

#include "Buildables/KRBuildableRailroadSwitchControl.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainScheduler.h"
#include "Save/KRCustomVersions.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadSubsystem )

AKRRailroadSubsystem::AKRRailroadSubsystem()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = true;
	PrimaryActorTick.TickGroup = TG_PrePhysics;
}

AKRRailroadSubsystem* AKRRailroadSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mRailroadSubsystem ); }

AKRRailroadSubsystem* AKRRailroadSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mRailroadSubsystem );
}

void AKRRailroadSubsystem::Init()
{
	check( !mTrainScheduler );
	mTrainScheduler = GetWorld()->SpawnActor<AKRTrainScheduler>();
}

void AKRRailroadSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRRailroadSubsystem, mTrains );
}

void AKRRailroadSubsystem::Serialize( FArchive& ar )
{
	ar.UsingCustomVersion( FSaveCustomVersion::GUID );
	Super::Serialize( ar );
}

void AKRRailroadSubsystem::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// TODO(Railroad): check the stations and the trains, and migrate old trains.
}

void AKRRailroadSubsystem::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	if( HasAuthority() )
	{
		TickTrackGraphs( deltaTime );
	}
	if( IsBlockVisualizationWanted() )
	{
		TickBlockVisualization();
	}
	// TODO(Railroad): drive and move the trains.
}
