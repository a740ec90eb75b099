/*
 * Moves an actor at a fixed height until it is above the space elevator. BeginPlay places it there
 * at once, while UpdatePosition sets the target and starts a gradual move. The replicated moving
 * flag switches ticking on and off on server and clients, so each side moves its own copy, and
 * only the server decides when the move is over.
 */
#include "Progression/KRProjectAssembly.h"

#include "Buildables/KRBuildableSpaceElevator.h"
#include "Components/SkeletalMeshComponent.h"
#include "KRGameState.h"
#include "KRWhenReady.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRGamePhaseManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRProjectAssembly )

AKRProjectAssembly::AKRProjectAssembly()
{
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = false;
	bReplicates = true;
	bAlwaysRelevant = true;
	// The actor is dormant on the network, so changes reach clients only when SetIsMovingToTarget
	// flushes the dormancy.
	NetDormancy = DORM_DormantAll;

	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "Root" ) );
	mMainSkeletalMeshComponent = CreateDefaultSubobject<USkeletalMeshComponent>( TEXT( "MainMesh" ) );
	mMainSkeletalMeshComponent->SetupAttachment( RootComponent );
}

void AKRProjectAssembly::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRProjectAssembly, mIsMovingToTarget );
	DOREPLIFETIME( AKRProjectAssembly, mTargetLocation );
}

void AKRProjectAssembly::BeginPlay()
{
	Super::BeginPlay();

	UKRWhenReady::Call( this,
		[ this ]( AKRGamePhaseManager& phases ) { phases.mOnCurrentGamePhaseUpdated.AddUniqueDynamic( this, &AKRProjectAssembly::OnGamePhaseChanged ); } );
	if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
	{
		GameState->SetProjectAssembly( this );
	}
	if( UpdateTargetLocation() )
	{
		SetActorLocation( mTargetLocation );
	}
}

void AKRProjectAssembly::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// Clears the entry only if it still points here, so that a successor that has already
	// registered is kept.
	if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ); GameState && GameState->mProjectAssembly == this )
	{
		GameState->SetProjectAssembly( nullptr );
	}
	Super::EndPlay( endPlayReason );
}

void AKRProjectAssembly::Tick( float dt )
{
	Super::Tick( dt );

	FVector Location = GetActorLocation();
	Location.Z = mProjectAssemblyHeight;
	const double Step = mMovementSpeed * dt;
	Location += ( mTargetLocation - Location ).GetSafeNormal() * Step;
	// The tolerance is one step, so the actor cannot overshoot and swing back and forth. With a
	// step of 10 and 15 to go, 5 remain after the step, which counts as arrived. A client then
	// waits in place until the server clears the flag.
	if( Location.Equals( mTargetLocation, Step ) )
	{
		OnTargetReached();
	}
	else
	{
		SetActorLocation( Location );
	}
}

bool AKRProjectAssembly::UpdateTargetLocation()
{
	if( !IsValid( mSpaceElevator ) )
	{
		return false;
	}
	mTargetLocation = mSpaceElevator->GetActorLocation();
	mTargetLocation.Z = mProjectAssemblyHeight;
	return true;
}

void AKRProjectAssembly::UpdatePosition_Implementation()
{
	if( UpdateTargetLocation() )
	{
		BeginMoveToTarget();
	}
}

void AKRProjectAssembly::BeginMoveToTarget_Implementation() { SetIsMovingToTarget( true ); }

void AKRProjectAssembly::OnTargetReached_Implementation() { SetIsMovingToTarget( false ); }

void AKRProjectAssembly::OnGamePhaseChanged_Implementation( UKRGamePhase* currentGamePhase ) {}

void AKRProjectAssembly::SetIsMovingToTarget( bool isMoving )
{
	if( HasAuthority() && mIsMovingToTarget != isMoving )
	{
		mIsMovingToTarget = isMoving;
		OnRep_IsMovingToTarget();
		FlushNetDormancy();
	}
}

void AKRProjectAssembly::OnRep_IsMovingToTarget()
{
	SetActorTickEnabled( mIsMovingToTarget );
	if( !mIsMovingToTarget )
	{
		// The last tick stops short of the target, so the end of the move puts the actor exactly
		// on it.
		SetActorLocation( mTargetLocation );
	}
}
