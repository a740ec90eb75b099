/*
 * Lets a driver lay pipelines from a vehicle. SetupSplineAndSupport starts a pipeline at the
 * builder, Tick moves its end to the driver's aim, and primary fire moves the builder, constructs
 * the piece and starts the next one. The driver's machine traces the aim and sends it to the
 * server, which alone spawns, places and constructs. mHitResult carries the aim through these
 * steps, and mIsReadyToBuild decides whether primary fire does anything.
 */
#include "Pipes/KRPipeBuilder.h"

#include "Buildables/KRBuildablePipeline.h"
#include "Buildables/KRBuildablePipelineSupport.h"
#include "Camera/PlayerCameraManager.h"
#include "Components/SkeletalMeshComponent.h"
#include "Curves/CurveFloat.h"
#include "Engine/World.h"
#include "GameFramework/FloatingPawnMovement.h"
#include "GameFramework/PlayerController.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRPipelineHologram.h"
#include "Hologram/KRPipelineSupportHologram.h"
#include "KRFiniteNumbers.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeBuilderTrail.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipeBuilder )

/** How far the driver can aim from his camera. */
static constexpr double PipeBuilderAimDistance = 25000.0;

AKRPipeBuilder::AKRPipeBuilder()
{
	// The movement component and SetActorLocation move the mesh, and a physics simulation would
	// work against them.
	mMesh->BodyInstance.bSimulatePhysics = false;
	mMovementComponent = CreateDefaultSubobject<UFloatingPawnMovement>( TEXT( "FloatingMovementComponent" ) );
	mMovementComponent->SetIsReplicatedByDefault( true );
	mMovementComponent->SetUpdatedComponent( mMesh );
	mPipeSupportLocation = CreateDefaultSubobject<USceneComponent>( TEXT( "PipeSupportLocation" ) );
	mPipeSupportLocation->SetupAttachment( RootComponent );
	SetReplicateMovement( true );
}

void AKRPipeBuilder::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRPipeBuilder, mSplineHologram );
	DOREPLIFETIME( AKRPipeBuilder, mSupportHologram );
	DOREPLIFETIME( AKRPipeBuilder, mTrail );
	DOREPLIFETIME( AKRPipeBuilder, mInternalSplineSupport );
}

void AKRPipeBuilder::BeginPlay()
{
	Super::BeginPlay();
	// The server spawns the trail, and clients receive it through the replicated mTrail.
	if( HasAuthority() && mTrailClass )
	{
		mTrail = GetWorld()->SpawnActor<AKRPipeBuilderTrail>( mTrailClass, mPipeSupportLocation->GetComponentLocation(), GetActorRotation() );
	}
	// Goes through the setter so that a configured index out of range is corrected and both recipe
	// classes are filled in.
	SetRecipeFromIndex( mRecipeIndex );
}

void AKRPipeBuilder::Destroyed()
{
	ClearSplineAndSupport();
	if( HasAuthority() && IsValid( mTrail ) )
	{
		mTrail->Destroy();
	}
	Super::Destroyed();
}

void AKRPipeBuilder::Dismantle_Implementation()
{
	Super::Dismantle_Implementation();
	ClearSplineAndSupport();
	// Besides the trail, the support built last goes too, which Destroyed leaves standing.
	for( AActor* const Actor : std::initializer_list<AActor*>{ mInternalSplineSupport, mTrail } )
	{
		if( HasAuthority() && IsValid( Actor ) )
		{
			Actor->Destroy();
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The recipes and the holograms

void AKRPipeBuilder::SetRecipeFromIndex( int32 newIndex )
{
	const int32 Num = mSplineAndSupportData.Num();
	if( Num == 0 )
	{
		return;
	}
	const int32 LastIndex = Num - 1;
	// Stepping past either end wraps around: with 3 entries, -1 gives 2 and 3 gives 0. It is no
	// modulo, so 5 also gives 0.
	mRecipeIndex = newIndex < 0 ? LastIndex : newIndex < Num ? newIndex : 0;
	mCurrentSplineSupportRecipeClass = mSplineAndSupportData[ mRecipeIndex ].SplineSupportRecipeClass;
	mCurrentSplineRecipeClass = mSplineAndSupportData[ mRecipeIndex ].SplineRecipeClass;
}

/** Spawns a hologram of class T unless there is one. Returns false if the recipe is not that of a hologram. */
template<class T> static bool SpawnMissingHologram( AKRPipeBuilder& builder, TObjectPtr<T>& hologram, TSubclassOf<UKRRecipe> recipe )
{
	if( !AKRHologram::CanSpawnHologramFromRecipe( recipe ) )
	{
		return false;
	}
	if( !IsValid( hologram ) )
	{
		AKRHologram* const Spawned = AKRHologram::SpawnHologramFromRecipe( recipe, &builder, builder.GetActorLocation() );
		hologram = Cast<T>( Spawned );
		// A recipe may make a hologram of another class. It is destroyed here, as nothing would
		// refer to it, and the pointer stays null. The function still returns true, so callers
		// have to check the pointer as well.
		if( Spawned && !hologram )
		{
			Spawned->Destroy();
		}
	}
	return true;
}

void AKRPipeBuilder::SpawnHolograms()
{
	// A support is optional: its result is ignored, but it is not tried unless the spline recipe
	// makes a hologram.
	if( HasAuthority() && SpawnMissingHologram( *this, mSplineHologram, mCurrentSplineRecipeClass ) )
	{
		SpawnMissingHologram( *this, mSupportHologram, mCurrentSplineSupportRecipeClass );
	}
}

void AKRPipeBuilder::ClearSplineAndSupport()
{
	// Cleared before the check for authority, so that a client's own fire button stops building at
	// once. The holograms belong to the server, and their removal is replicated.
	mIsReadyToBuild = false;
	if( !HasAuthority() )
	{
		return;
	}
	for( AKRHologram* const Hologram : std::initializer_list<AKRHologram*>{ mSplineHologram, mSupportHologram } )
	{
		if( IsValid( Hologram ) )
		{
			Hologram->Destroy();
		}
	}
	mSplineHologram = nullptr;
	mSupportHologram = nullptr;
}

void AKRPipeBuilder::SetHologramsActive( bool isActive )
{
	for( AKRHologram* const Hologram : std::initializer_list<AKRHologram*>{ mSupportHologram, mSplineHologram } )
	{
		if( IsValid( Hologram ) )
		{
			// PlaceHolograms sets the visibility anew, so hiding lasts only while the server is
			// not placing.
			Hologram->SetActorHiddenInGame( !isActive );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Placing and building

/** Moves a hologram as the build gun does. Returns false, and hides it, if it cannot stand there. */
static bool PlaceBuilderHologram( AKRHologram& hologram, const FHitResult& hit )
{
	// Disqualifiers of the previous placement would otherwise still count in CanConstruct.
	hologram.ResetConstructDisqualifiers();
	const bool IsShown = hologram.IsValidHitResult( hit );
	hologram.SetActorHiddenInGame( !IsShown );
	if( !IsShown )
	{
		hologram.OnInvalidHitResult();
		return false;
	}
	hologram.PreHologramPlacement( hit );
	// Snapping is tried first, and the plain hit position is used only if there is nothing to snap
	// to.
	if( !hologram.TrySnapToActor( hit ) )
	{
		hologram.SetHologramLocationAndRotation( hit );
	}
	hologram.PostHologramPlacement( hit );
	return true;
}

/** Returns a hit for which a pipeline hologram snaps to a connection of a building. A support is left on the side of the direction. */
static FHitResult MakeHitOnPipeConnection( const UKRPipeConnectionComponentBase& connection, const FVector& direction )
{
	constexpr double DistanceFromConnection = 100.0;
	// The owner is given as the actor hit, so that the hologram finds the building to snap to. A
	// zero direction puts the hit on the connector itself.
	FHitResult Hit( connection.GetOwner(), nullptr, connection.GetConnectorLocation() + direction * DistanceFromConnection, FVector::UpVector );
	Hit.bBlockingHit = true;
	return Hit;
}

static AActor* ConstructFromBuilderHologram( AKRHologram& hologram )
{
	TArray<AActor*> Children;
	return hologram.Construct( Children, FNetConstructionID() );
}

void AKRPipeBuilder::SetupSplineAndSupport()
{
	if( !AKRHologram::CanSpawnHologramFromRecipe( mCurrentSplineRecipeClass ) )
	{
		return;
	}
	// Set on a client too, although it spawns nothing, because its own OnPrimaryFirePressed checks
	// the flag before it asks the server.
	mIsReadyToBuild = true;
	SpawnHolograms();
	if( !HasAuthority() || !IsValid( mSplineHologram ) )
	{
		return;
	}

	const FVector Start = mPipeSupportLocation->GetComponentLocation();
	if( IsValid( mSupportHologram ) )
	{
		mSupportHologram->SetActorLocationAndRotation( Start, mPipeSupportLocation->GetComponentRotation() );
		mSupportHologram->SetActorHiddenInGame( false );
		// Constructed at once, so that the pipeline can begin at a real connection. The support
		// hologram stays for the far end.
		mInternalSplineSupport = Cast<AKRBuildablePipelineSupport>( ConstructFromBuilderHologram( *mSupportHologram ) );
	}
	const auto* const Connection = mInternalSplineSupport ? mInternalSplineSupport->FindComponentByClass<UKRPipeConnectionComponentBase>() : nullptr;
	if( Connection )
	{
		StartPipeline( MakeHitOnPipeConnection( *Connection, GetActorForwardVector() ) );
	}
	else
	{
		constexpr double DistanceToStart = 200.0;
		// Without a connection the pipeline begins 200 cm ahead of the builder, at a hit that
		// names no actor.
		FHitResult Hit( nullptr, nullptr, Start + GetActorForwardVector() * DistanceToStart, FVector::UpVector );
		Hit.bBlockingHit = true;
		StartPipeline( Hit );
	}
}

void AKRPipeBuilder::StartPipeline( const FHitResult& hit )
{
	// The order matters: back to the first step, put the start in place, then confirm it so that
	// the next placement moves the end.
	mSplineHologram->ResetBuildSteps();
	PlaceBuilderHologram( *mSplineHologram, hit );
	mSplineHologram->DoMultiStepPlacement( false );
}

bool AKRPipeBuilder::PlaceHolograms()
{
	if( !IsValid( mSplineHologram ) )
	{
		return false;
	}
	// A start that is not snapped to anything brings a support, whose length is a step of its own.
	constexpr int32 MaxStartSteps = 2;
	// Confirms what is left of the start until the hologram is placing its end. The limit keeps a
	// hologram that does not advance from looping for ever.
	for( int32 Step = 0; Step < MaxStartSteps && mSplineHologram->GetCurrentBuildStep() < ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding; ++Step )
	{
		mSplineHologram->DoMultiStepPlacement( false );
	}
	if( mSplineHologram->GetCurrentBuildStep() != ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding )
	{
		return false;
	}

	const bool IsPlaced = PlaceBuilderHologram( *mSplineHologram, mHitResult );
	if( IsValid( mSupportHologram ) )
	{
		// A snapped end has a connection already and needs no support. BuildPipeline reads the
		// hidden state to decide whether to construct one.
		if( !IsPlaced || mSplineHologram->IsConnectionSnapped( true ) )
		{
			mSupportHologram->SetActorHiddenInGame( true );
		}
		else if( PlaceBuilderHologram( *mSupportHologram, mHitResult ) )
		{
			FSplinePointData End;
			mSplineHologram->GetLastSplineData( End );
			// Has to follow the placement, which sets a rotation of its own. The support then
			// faces the way the spline leaves.
			mSupportHologram->SetActorRotation( End.LeaveTangent.ToOrientationRotator() );
		}
	}
	const AKRPipelineHologram* const Pipeline = Cast<AKRPipelineHologram>( mSplineHologram );
	// The minimum length applies to pipeline holograms; another spline hologram passes without it.
	return IsPlaced && mSplineHologram->CanConstruct() && ( !Pipeline || Pipeline->ValidateMinLength() );
}

void AKRPipeBuilder::BuildPipeline()
{
	// Placed once more, so that the piece follows the aim at the moment of firing and not that of
	// the last tick. Nothing is built where it cannot stand.
	if( !PlaceHolograms() )
	{
		return;
	}
	if( IsValid( mSupportHologram ) && !mSupportHologram->IsHidden() )
	{
		mInternalSplineSupport = Cast<AKRBuildablePipelineSupport>( ConstructFromBuilderHologram( *mSupportHologram ) );
		const auto* const Connection = mInternalSplineSupport ? mInternalSplineSupport->FindComponentByClass<UKRPipeConnectionComponentBase>() : nullptr;
		if( Connection )
		{
			// The end moves onto the new support. Otherwise the pipeline would bring another one.
			FSplinePointData End;
			mSplineHologram->GetLastSplineData( End );
			// The leave tangent points onwards, so its opposite puts the hit on the side the
			// pipeline comes from.
			PlaceBuilderHologram( *mSplineHologram, MakeHitOnPipeConnection( *Connection, -End.LeaveTangent.GetSafeNormal() ) );
		}
	}

	AKRBuildablePipeline* const Pipeline = Cast<AKRBuildablePipeline>( ConstructFromBuilderHologram( *mSplineHologram ) );
	if( Pipeline && IsValid( mTrail ) )
	{
		mTrail->AddPipeline( Pipeline );
	}
	const UKRPipeConnectionComponentBase* const End = Pipeline ? Pipeline->GetConnection1() : nullptr;
	// The next piece starts at the open end of this one. If construction failed, or the end is
	// already connected to something, it starts at the aim instead.
	StartPipeline( End && !End->IsConnected() ? MakeHitOnPipeConnection( *End, FVector::ZeroVector ) : mHitResult );
}

// ---------------------------------------------------------------------------------------------------------------------
// Driving

void AKRPipeBuilder::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	if( GetLocalRole() == ROLE_SimulatedProxy )
	{
		// The server's moves are replicated. A driver who gets out during a move and soon in again takes it up, but not a move that is long over.
		mIsMoving = mIsMoving && GetWorld()->GetTimeSeconds() - mLastMoveTime < mMoveTime;
		mMoveAlpha = mIsMoving ? mMoveAlpha : 0.f;
		return;
	}
	if( !mIsMoving )
	{
		// The builder settles onto what lies below it.
		mMovementComponent->MoveUpdatedComponent( FVector( 0.0, 0.0, mMovementComponent->GetGravityZ() ), GetActorQuat(), true );
	}
	const APlayerController* const PlayerController = GetController<APlayerController>();
	if( IsValid( PlayerController ) )
	{
		// A driver on the server's own machine has his aim refreshed before the holograms are
		// placed with it. For a remote driver the server places them with the last aim it
		// accepted.
		if( IsLocallyControlled() )
		{
			UpdateAim( *PlayerController );
		}
		if( HasAuthority() && mIsReadyToBuild )
		{
			PlaceHolograms();
		}
	}
	if( mIsMoving )
	{
		TickMove( deltaTime );
	}
	// An aim at the sky has no impact point, so there is nothing to face.
	if( IsValid( PlayerController ) && HasAuthority() && !IsLocallyControlled() && mHitResult.bBlockingHit )
	{
		const FVector Direction = ( mHitResult.ImpactPoint - GetActorLocation() ).GetSafeNormal();
		// Only the yaw is taken, so that aiming up or down does not tilt the builder.
		SetActorRotation( FRotator( 0.0, Direction.Rotation().Yaw, 0.0 ) );
	}
}

void AKRPipeBuilder::UpdateAim( const APlayerController& driver )
{
	FVector Start;
	FRotator Rotation;
	driver.GetPlayerViewPoint( Start, Rotation );
	// The builder itself is ignored, or it would block its driver's view. A trace that meets
	// nothing clears bBlockingHit, which firing checks.
	GetWorld()->LineTraceSingleByChannel( mHitResult, Start, Start + Rotation.Vector() * PipeBuilderAimDistance, KRCollisionChannel::BuildGun,
		FCollisionQueryParams( SCENE_QUERY_STAT( PipeBuilder ), false, this ) );
	if( !HasAuthority() )
	{
		// The server does not trace for a remote driver and depends on this call in each tick.
		Server_UpdateHitResult( mHitResult );
	}
}

// Returning false would disconnect the driver, so an unusable aim is dropped in the implementation
// instead.
bool AKRPipeBuilder::Server_UpdateHitResult_Validate( const FHitResult& inHitResult ) { return true; }

void AKRPipeBuilder::Server_UpdateHitResult_Implementation( const FHitResult& inHitResult )
{
	// The driver's machine may be some moves ahead of the server.
	constexpr double MaxDistance = 2.0 * PipeBuilderAimDistance;
	// An aim that meets nothing has no point to measure. Otherwise both points have to lie within
	// 50000 units of the builder: an impact at 30000 is accepted, one at 60000 is not.
	const bool IsInReach = !inHitResult.bBlockingHit
		|| ( inHitResult.ImpactNormal.IsNormalized() && FVector::Dist( inHitResult.ImpactPoint, GetActorLocation() ) <= MaxDistance
			&& FVector::Dist( inHitResult.Location, GetActorLocation() ) <= MaxDistance );
	// A rejected aim leaves the last accepted one in force.
	if( AreNumbersFinite( inHitResult ) && IsInReach )
	{
		mHitResult = inHitResult;
	}
}

void AKRPipeBuilder::StartMove()
{
	mMoveStart = mPipeSupportLocation->GetComponentLocation();
	const FVector Direction = ( mHitResult.ImpactPoint - mMoveStart ).GetSafeNormal();
	// The builder drives past the aim, so that the piece ends behind it. From X 0 with an aim at
	// 1000 and a trail distance of 300 the move ends at 1300. If the aim is the start itself, the
	// direction is zero and so is the move.
	mMoveEnd = mHitResult.ImpactPoint + Direction * mTrailDistance;
	mHitResult.TraceStart = mMoveStart;
	SetActorRotation( Direction.ToOrientationRotator() );
	mMoveAlpha = 0.f;
	mIsMoving = true;
}

void AKRPipeBuilder::TickMove( float deltaTime )
{
	// Read before the alpha advances, so the first tick uses the start of the curve. Without a
	// curve the builder moves in a straight line.
	const double Height = mHeightCurve ? mHeightCurve->GetFloatValue( mMoveAlpha ) : 0.f;
	// With a move time of 2 s, a tick of 0.1 s adds 0.05, so the move takes about 20 ticks. A move
	// time of 0 ends the move in this tick instead of dividing by it.
	mMoveAlpha = mMoveTime > 0.f ? mMoveAlpha + deltaTime / mMoveTime : 1.f;
	// Tick compares this time with the move time once the machine has become a simulated proxy, to
	// tell whether the move is still worth resuming.
	mLastMoveTime = GetWorld()->GetTimeSeconds();
	SetActorLocation( FMath::Lerp( mMoveStart, mMoveEnd, double( mMoveAlpha ) ) + FVector( 0.0, 0.0, Height ) );
	if( mMoveAlpha >= 1.f )
	{
		mIsMoving = false;
		mMoveAlpha = 0.f;
	}
}

void AKRPipeBuilder::OnPrimaryFirePressed()
{
	// Checked on the client before it calls, and again on the server with the server's own flag
	// and aim.
	if( !mIsReadyToBuild || !mHitResult.bBlockingHit )
	{
		return;
	}
	if( !HasAuthority() )
	{
		// The server runs this same function with authority. Meanwhile the client starts the move
		// itself, so that the driver does not wait for the answer.
		Server_PrimaryFire();
	}
	// Turns the builder and sets the trace start of the hit, which BuildPipeline then places with.
	StartMove();
	if( HasAuthority() )
	{
		BuildPipeline();
	}
}

void AKRPipeBuilder::OnSecondaryFirePressed()
{
	if( !HasAuthority() )
	{
		Server_SecondaryFire();
	}
	// Clears the ready flag, so the builder moves without laying anything until
	// SetupSplineAndSupport is called again. This happens even if the aim meets nothing and no
	// move follows.
	ClearSplineAndSupport();
	if( mHitResult.bBlockingHit )
	{
		StartMove();
	}
}

bool AKRPipeBuilder::Server_PrimaryFire_Validate() { return true; }

void AKRPipeBuilder::Server_PrimaryFire_Implementation() { OnPrimaryFirePressed(); }

bool AKRPipeBuilder::Server_SecondaryFire_Validate() { return true; }

void AKRPipeBuilder::Server_SecondaryFire_Implementation() { OnSecondaryFirePressed(); }
