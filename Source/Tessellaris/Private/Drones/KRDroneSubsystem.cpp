/*
 * Keeps the lists of drone stations and drones that clients receive by replication, and moves the
 * flying drones in step with the physics scene. A movement component is ticked only while it is
 * registered. Each physics step copies the registered components, lets worker threads work out the
 * new transforms into a result array, and then applies these one after the other on the calling
 * thread. The step handler stays bound from BeginPlay to EndPlay. Stations get their name just
 * before they join the list that later names are checked against.
 */
#include "Drones/KRDroneSubsystem.h"

#include "Async/ParallelFor.h"
#include "Buildables/KRBuildableDroneStation.h"
#include "Drones/KRDroneMovementComponent.h"
#include "Drones/KRDroneStationInfo.h"
#include "Drones/KRDroneVehicle.h"
#include "Engine/World.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "KRGameState.h"
#include "Misc/ScopeLock.h"
#include "Net/UnrealNetwork.h"
#include "PhysicsPublic.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDroneSubsystem )

AKRDroneSubsystem* AKRDroneSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mDroneSubsystem ); }

AKRDroneSubsystem* AKRDroneSubsystem::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mDroneSubsystem ); }

void AKRDroneSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRDroneSubsystem, mStations );
	DOREPLIFETIME( AKRDroneSubsystem, mDrones );
}

void AKRDroneSubsystem::BeginPlay()
{
	Super::BeginPlay();
	InitializeStationNames();
	// Nothing here asks for authority, so clients move their drones by the same physics steps as
	// the server.
	if( FPhysScene* const PhysicsScene = GetWorld()->GetPhysicsScene() )
	{
		mPhysicsStepHandle = PhysicsScene->OnPhysSceneStep.AddUObject( this, &AKRDroneSubsystem::UpdatePhysics );
	}
}

void AKRDroneSubsystem::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( FPhysScene* const PhysicsScene = GetWorld()->GetPhysicsScene() )
	{
		PhysicsScene->OnPhysSceneStep.Remove( mPhysicsStepHandle );
	}
	Super::EndPlay( endPlayReason );
}

// --- Stations ---

void AKRDroneSubsystem::AddStation( AKRBuildableDroneStation* station )
{
	AKRDroneStationInfo* const Info = station->GetInfo();
	// A tag that is already set is kept, even if another station bears the same one. The station
	// joins the list only after it is named, so the very first station still finds the list empty
	// in GenerateStationName.
	const FString Name = IKRBuildingTagInterface::Execute_GetBuildingTag( Info );
	SetStationName( Info, Name.IsEmpty() ? GenerateStationName().ToString() : Name );
	mStations.Add( Info );
}

void AKRDroneSubsystem::RemoveStation( AKRBuildableDroneStation* station )
{
	AKRDroneStationInfo* const Info = station->GetInfo();
	Info->Destroy();
	// A destroyed actor stays in memory until garbage is collected, so its pointer can still be
	// looked up here.
	mStations.Remove( Info );
}

void AKRDroneSubsystem::SetStationName( AKRDroneStationInfo* station, const FString& name )
{
	IKRBuildingTagInterface::Execute_SetBuildingTag( station, name );
}

void AKRDroneSubsystem::Server_PairStations( AKRDroneStationInfo* origin, AKRDroneStationInfo* target )
{
	check( HasAuthority() );
	if( origin )
	{
		origin->PairStation( target );
	}
}

// --- Drones ---

void AKRDroneSubsystem::RegisterDroneMovement( UKRDroneMovementComponent* component )
{
	// Several workers may change the list at the same moment, hence the lock. AddUnique keeps a
	// component that registers twice from being ticked by two workers in one step.
	const FScopeLock Lock( &mTickingMovementLock );
	mTickingMovementComponents.AddUnique( component );
}

void AKRDroneSubsystem::UnregisterDroneMovement( UKRDroneMovementComponent* component )
{
	const FScopeLock Lock( &mTickingMovementLock );
	mTickingMovementComponents.Remove( component );
}

void AKRDroneSubsystem::UpdatePhysics( FPhysScene* scene, float deltaTime ) { TickDroneMovement( deltaTime ); }

void AKRDroneSubsystem::TickDroneMovement( float deltaTime )
{
	if( deltaTime < UCharacterMovementComponent::MIN_TICK_TIME || mTickingMovementComponents.IsEmpty() )
	{
		return;
	}

	// The workers walk a copy, because a drone that comes to rest leaves the list.
	constexpr int32 DronesPerBatch = 10;
	mMovingComponents = mTickingMovementComponents;
	// Emptying first builds every entry anew, so a slot that its worker skips cannot still hold
	// the drone of the last step.
	mMovementResults.Reset();
	mMovementResults.SetNum( mMovingComponents.Num() );
	// 25 drones make 3 batches, with the indices 0 to 9, 10 to 19 and 20 to 24. The Min below cuts
	// the last one short.
	ParallelFor( FMath::DivideAndRoundUp( mMovingComponents.Num(), DronesPerBatch ),
		[ this, deltaTime ]( int32 batch )
		{
			const int32 End = FMath::Min( ( batch + 1 ) * DronesPerBatch, mMovingComponents.Num() );
			for( int32 Index = batch * DronesPerBatch; Index < End; ++Index )
			{
				UKRDroneMovementComponent* const Component = mMovingComponents[ Index ];
				// Each index belongs to one batch, so the workers write without a lock as long as
				// nobody resizes the array.
				FMovementResult& Result = mMovementResults[ Index ];
				if( IsValid( Component ) && IsValid( Component->GetOwner() ) )
				{
					Result.Drone = Cast<AKRDroneVehicle>( Component->GetOwner() );
					Component->TickDroneMovement( deltaTime, Result.Location, Result.Rotation );
				}
			}
		} );

	// Moving a drone can end others, through the events of what it touches.
	for( const FMovementResult& Result : mMovementResults )
	{
		if( IsValid( Result.Drone ) )
		{
			Result.Drone->SetActorLocationAndRotation( Result.Location, Result.Rotation );
			Result.Drone->GetDroneMovementComponent()->ApplyVelocityToBody();
		}
	}
}
