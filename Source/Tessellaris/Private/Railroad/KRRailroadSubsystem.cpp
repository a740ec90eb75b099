/*
 * Sets up the actor that holds the railroad's trains and station identifiers, and ties the train
 * scheduler's life to it. Init spawns the scheduler, and EndPlay destroys it where this instance
 * has authority. Both lists are replicated, and both Get overloads find the instance through the
 * game state.
 */
#include "Railroad/KRRailroadSubsystem.h"

#include "Buildables/KRBuildableRailroadSwitchControl.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainScheduler.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "Save/KRCustomVersions.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadSubsystem )

AKRRailroadSubsystem::AKRRailroadSubsystem()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = true;
	PrimaryActorTick.TickGroup = TG_PrePhysics;
	mTrainClass = AKRTrain::StaticClass();
}

AKRRailroadSubsystem* AKRRailroadSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mRailroadSubsystem ); }

AKRRailroadSubsystem* AKRRailroadSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mRailroadSubsystem );
}

void AKRRailroadSubsystem::Init()
{
	// A second call would overwrite the pointer and leave the first scheduler in the world with
	// nothing here to destroy it.
	check( !mTrainScheduler );
	mTrainScheduler = GetWorld()->SpawnActor<AKRTrainScheduler>();
}

void AKRRailroadSubsystem::BeginPlay()
{
	Super::BeginPlay();
	InitializeStationNames();
}

void AKRRailroadSubsystem::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( HasAuthority() && mTrainScheduler )
	{
		mTrainScheduler->Destroy();
		mTrainScheduler = nullptr;
	}
	Super::EndPlay( endPlayReason );
}

void AKRRailroadSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRRailroadSubsystem, mTrainStationIdentifiers );
	DOREPLIFETIME( AKRRailroadSubsystem, mTrains );
}

void AKRRailroadSubsystem::Serialize( FArchive& ar )
{
	// Registered before the base class runs, so that the archive already knows the version while
	// the properties are written or read.
	ar.UsingCustomVersion( FSaveCustomVersion::GUID );
	Super::Serialize( ar );
}
