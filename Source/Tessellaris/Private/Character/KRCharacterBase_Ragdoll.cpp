#include "Character/KRCharacterBase.h"
#include "Components/CapsuleComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/World.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "KRLogCategories.h"
#include "TimerManager.h"

/** A client's ragdoll closes its gap to the server's sample at a rate of once per second when the gap is this wide, and faster when it is wider. */
static constexpr double RagdollBlendDistance = 100.0;

/** A ragdoll that is slower than this has come to rest, in units per second. */
static constexpr double MaxRestingSpeed = 10.0;

/** A ragdoll that stays this near to where it came to rest still lies there, however fast it moves. */
static constexpr double MaxTrembleDistance = 30.0;

void AKRCharacterBase::RagdollCharacter( bool newRagdoll )
{
	if( !HasAuthority() )
	{
		return;
	}

	if( newRagdoll == mIsRagdolled )
	{
		GetWorldTimerManager().ClearTimer( mGetUpTimerHandle );
	}
	else if( GetMesh3P() && !GetMesh3P()->Bodies.IsEmpty() )
	{
		mIsRagdolled = newRagdoll;
		DoRagdoll_Internal();
		ForceNetUpdate(); // Whoever looks away would otherwise hear of it up to a second later.
	}
	else
	{
		UE_LOG( LogGame, Warning,
			TEXT(
				"Character with zero mesh bodies tried to activate ragdolling... should check to not allow this. Or just keep this cehck, stopp logging and exit out early." ) );
		mIsRagdolled = false;
	}
}

void AKRCharacterBase::OnRep_IsRagdolled()
{
	// BeginPlay must first note where the mesh belongs in the capsule, and then applies a state that has arrived with the actor.
	if( HasActorBegunPlay() )
	{
		DoRagdoll_Internal();
	}
}

void AKRCharacterBase::TryGetUpFromRagdoll()
{
	if( mIsRagdolled && IsAliveAndWell() )
	{
		RagdollCharacter( false );
	}
}

/** Returns whether a limb of a ragdoll lies inside of a building or something else that neither moves nor lets characters pass. */
static bool IsBuried( const AKRCharacterBase& character )
{
	FCollisionResponseParams Solid( ECR_Ignore );
	Solid.CollisionResponse.SetResponse( ECC_WorldStatic, ECR_Block );
	const FCollisionQueryParams Params( SCENE_QUERY_STAT( IsBuried ), false, &character );
	const FCollisionShape Point = FCollisionShape::MakeSphere( 1.f );
	return character.GetMesh3P()->Bodies.ContainsByPredicate(
		[ & ]( const FBodyInstance* limb )
		{
			return character.GetWorld()->OverlapBlockingTestByChannel(
				limb->GetUnrealWorldTransform().GetLocation(), FQuat::Identity, ECC_Pawn, Point, Params, Solid );
		} );
}

void AKRCharacterBase::UpdateGetUpTimer()
{
	FTimerManager& Timers = GetWorldTimerManager();
	// A ragdoll that is wedged in trembles without getting away.
	const bool Trembles = Timers.IsTimerActive( mGetUpTimerHandle ) && FVector::Dist( mRagdollMeshLoc, mGetUpTimerLocation ) < MaxTrembleDistance;
	const bool LiesStill = Trembles || mRagdollMovedDistanceSq < FMath::Square( mMaxDistanceMovedToGetUp );
	if( IsAliveAndWell() && IsBuried( *this ) )
	{
		// A building has appeared around the ragdoll, which will never lie still in there. A standing character finds its way out.
		TryGetUpFromRagdoll();
	}
	else if( !LiesStill || !IsAliveAndWell() )
	{
		Timers.ClearTimer( mGetUpTimerHandle );
	}
	else if( !Timers.IsTimerActive( mGetUpTimerHandle ) )
	{
		mGetUpTimerLocation = mRagdollMeshLoc;
		Timers.SetTimer( mGetUpTimerHandle, this, &AKRCharacterBase::TryGetUpFromRagdoll, mTimeToGetUpFromRagdoll );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Going limp and getting up

void AKRCharacterBase::DoRagdoll_Internal()
{
	check( GetMesh3P() && GetCapsuleComponent() );
	if( mIsRagdolled )
	{
		StartRagdoll( *GetMesh3P() );
	}
	else
	{
		EndRagdoll( *GetMesh3P() );
	}
	GetWorldTimerManager().ClearTimer( mGetUpTimerHandle );
	mOnRagdollStateChanged.Broadcast( mIsRagdolled );
}

void AKRCharacterBase::ApplyRagdollCollision( USkeletalMeshComponent& mesh )
{
	mesh.SetCollisionProfileName( mIsRagdolled ? TEXT( "Ragdoll" ) : TEXT( "CharacterMesh" ), true );
	mesh.SetAllBodiesPhysicsBlendWeight( mIsRagdolled ? 1.f : 0.f );
	GetCapsuleComponent()->SetCollisionEnabled( mIsRagdolled ? ECollisionEnabled::NoCollision : ECollisionEnabled::QueryAndPhysics );
}

/** Returns the velocity of what a character stands on. His own velocity is relative to that. */
static FVector GetBaseVelocity( const ACharacter& character )
{
	const UPrimitiveComponent* const Base = character.GetMovementBase();
	return Base ? Base->GetComponentVelocity() : FVector::ZeroVector;
}

void AKRCharacterBase::StartRagdoll( USkeletalMeshComponent& mesh )
{
	ApplyRagdollCollision( mesh );
	mesh.DetachFromComponent( FDetachmentTransformRules( EDetachmentRule::KeepWorld, EDetachmentRule::KeepWorld, EDetachmentRule::KeepRelative, false ) );
	mesh.SetSimulatePhysics( true );
	if( HasAuthority() )
	{
		mesh.SetPhysicsLinearVelocity( GetVelocity() + GetBaseVelocity( *this ), false, mRagdollMeshPhysicsBoneName );
		UpdateRagdollSyncData();
	}
	else
	{
		mesh.SetPhysicsLinearVelocity( mRagdollMeshVelocity, false, mRagdollMeshPhysicsBoneName );
		mesh.SetPhysicsAngularVelocityInRadians( FVector::DegreesToRadians( mRagdollMeshAngularVelocity ), false, mRagdollMeshPhysicsBoneName );
	}
	GetCharacterMovement()->SetMovementMode( MOVE_None );
}

void AKRCharacterBase::EndRagdoll( USkeletalMeshComponent& mesh )
{
	const FVector Location = FindSafePlaceToGetUp();
	const FVector RagdollVelocity = mesh.GetPhysicsLinearVelocity( mRagdollMeshPhysicsBoneName );
	mesh.SetSimulatePhysics( false );
	GetCapsuleComponent()->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	SetActorLocation( Location, false, nullptr, ETeleportType::TeleportPhysics );

	ApplyRagdollCollision( mesh );
	mesh.AttachToComponent(
		GetCapsuleComponent(), FAttachmentTransformRules( EAttachmentRule::SnapToTarget, EAttachmentRule::SnapToTarget, EAttachmentRule::KeepRelative, true ) );
	mesh.SetRelativeTransform( mMeshRelativeTransform );

	// The movement only starts to swim on entering water, so a ragdoll that has fallen in would otherwise walk on the bottom.
	UCharacterMovementComponent* const Movement = GetCharacterMovement();
	Movement->SetMovementMode( Movement->CanEverSwim() && Movement->IsInWater() ? MOVE_Swimming : MOVE_Walking );
	Movement->AddImpulse( RagdollVelocity - GetBaseVelocity( *this ) - Movement->Velocity, true );
}

FVector AKRCharacterBase::FindSafePlaceToGetUp() const
{
	const UCapsuleComponent* const Capsule = GetCapsuleComponent();
	const FCollisionQueryParams Params( SCENE_QUERY_STAT( FindSafePlaceToGetUp ), false, this );
	const auto Probe = [ & ]( const FVector& place )
	{
		FHitResult Hit;
		GetWorld()->SweepSingleByChannel(
			Hit, place, place + FVector( Capsule->Bounds.BoxExtent.Z ), FQuat::Identity, ECC_Pawn, Capsule->GetCollisionShape( 0.2f ), Params );
		return Hit;
	};

	const APawn* const PawnInTheWay = Cast<APawn>( Probe( GetActorLocation() ).GetActor() );
	if( !PawnInTheWay )
	{
		return GetActorLocation();
	}

	// A place beside the pawn may lie behind a wall, or beyond the edge of a catwalk.
	FCollisionQueryParams WayParams = Params;
	WayParams.AddIgnoredActor( PawnInTheWay );
	const FVector Height( 0.0, 0.0, 2.0 * Capsule->GetScaledCapsuleHalfHeight() );
	const auto CanReach = [ & ]( const FVector& place )
	{
		return !GetWorld()->LineTraceTestByChannel( mRagdollMeshLoc, place, ECC_Pawn, WayParams )
			&& GetWorld()->LineTraceTestByChannel( place, place - Height, ECC_Pawn, WayParams );
	};

	FVector Origin, Extent;
	GetActorBounds( true, Origin, Extent );
	const FVector Center = PawnInTheWay->GetActorLocation();
	FVector Offset( Capsule->GetScaledCapsuleRadius() + 1.05 * FMath::Max( Extent.X, Extent.Y ), 0.0, 0.0 );
	for( int32 Side = 0; Side < 4; ++Side )
	{
		if( !Probe( Center + Offset ).bBlockingHit && CanReach( Center + Offset ) )
		{
			return Center + Offset;
		}
		Offset = FRotator( 0.0, 90.0, 0.0 ).RotateVector( Offset );
	}
	return GetActorLocation(); // The movement pushes the character out of the pawn, and through no wall.
}

// ---------------------------------------------------------------------------------------------------------------------
// Keeping the machines in step

void AKRCharacterBase::UpdateRagdollSyncData()
{
	USkeletalMeshComponent* const Body = GetMesh3P();
	const bool HasBone = Body->GetBoneIndex( mRagdollMeshLocBoneName ) != INDEX_NONE;
	const FVector Location = HasBone ? Body->GetBoneLocation( mRagdollMeshLocBoneName ) : Body->GetComponentLocation();

	mRagdollMeshVelocity = Body->GetPhysicsLinearVelocity( mRagdollMeshPhysicsBoneName );
	mRagdollMeshAngularVelocity = Body->GetPhysicsAngularVelocityInDegrees( mRagdollMeshPhysicsBoneName );

	// A ragdoll on a driving truck or train lies still if it keeps its place there. While a character runs through it, it keeps its place in the world.
	FVector CarriedLocation = mRagdollMeshLoc;
	if( const UPrimitiveComponent* const Base = mRagdollBase.Get() )
	{
		const auto Carry = [ & ]( const FVector& place )
		{ return Base->GetComponentTransform().TransformPositionNoScale( mRagdollBaseTransform.InverseTransformPositionNoScale( place ) ); };
		CarriedLocation = Carry( CarriedLocation );
		mGetUpTimerLocation = Carry( mGetUpTimerLocation );
	}
	mRagdollMovedDistanceSq = static_cast<float>(
		FMath::Min( FVector::DistSquared( mRagdollMeshLoc, Location ), FVector::DistSquared( CarriedLocation, Location ) ) );
	mRagdollMeshLoc = Location;

	const FVector Below = Location - FVector( 0.0, 0.0, 2.0 * GetCapsuleComponent()->GetScaledCapsuleHalfHeight() );
	FHitResult Hit;
	// A sphere also finds the wagons of a ragdoll that lies between them.
	GetWorld()->SweepSingleByChannel( Hit, Location, Below, FQuat::Identity, ECC_Pawn,
		FCollisionShape::MakeSphere( GetCapsuleComponent()->GetScaledCapsuleRadius() ),
		FCollisionQueryParams( SCENE_QUERY_STAT( FindRagdollBase ), false, this ) );
	mRagdollBase = Hit.GetComponent();
	mRagdollBaseTransform = Hit.GetComponent() ? Hit.GetComponent()->GetComponentTransform() : FTransform::Identity;
}

void AKRCharacterBase::SyncRagdoll()
{
	USkeletalMeshComponent* const Body = GetMesh3P();
	if( !Body )
	{
		return;
	}
	UE_CLOG( Body->Bodies.IsEmpty(), LogGame, Warning,
		TEXT( "Character with zero mesh bodies is trying to sync ragdoll... this is not great and would crash without null checks." ) );

	if( HasAuthority() )
	{
		UpdateRagdollSyncData();
	}
	else if( !BlendRagdollTowardsSample( *Body ) )
	{
		return;
	}
	SetActorLocation( mRagdollMeshLoc - mMeshRelativeTransform.GetTranslation() );
}

bool AKRCharacterBase::BlendRagdollTowardsSample( USkeletalMeshComponent& mesh )
{
	const FBodyInstance* const SampledBody = mesh.GetBodyInstance( mRagdollMeshLocBoneName );
	if( !SampledBody )
	{
		return false;
	}

	const double DeltaSeconds = GetWorld()->GetDeltaSeconds();
	const FVector Velocity = mesh.GetPhysicsLinearVelocity( mRagdollMeshPhysicsBoneName );
	if( mRagdollMeshVelocity.Size() > MaxRestingSpeed )
	{
		// The server's ragdoll goes on until the next sample arrives. Without this, one that lies on a train would be pulled back along the roof.
		mRagdollMeshLoc += Velocity * DeltaSeconds;
	}
	const FVector Gap = mRagdollMeshLoc - SampledBody->GetUnrealWorldTransform().GetLocation();
	// The server's ragdoll lies still where this copy cannot get, because the copy is below a floor that has appeared later, or beside a wagon.
	const bool IsHeldUp = mRagdollMeshVelocity.Size() < MaxRestingSpeed && Gap.Size() > RagdollBlendDistance;
	const FVector Offset = IsHeldUp ? Gap : Gap * FMath::Clamp( Gap.Size() * DeltaSeconds / RagdollBlendDistance, 0.0, 1.0 );

	// All targets are taken before the first move, because a body may take the bodies that are joined to it along.
	TArray<FTransform, TInlineAllocator<16>> Targets;
	for( const FBodyInstance* const Body : mesh.Bodies )
	{
		Targets.Add_GetRef( Body->GetUnrealWorldTransform() ).AddToTranslation( Offset );
	}
	for( int32 Index = 0; Index < Targets.Num() && Index < mesh.Bodies.Num(); ++Index )
	{
		mesh.Bodies[ Index ]->SetBodyTransform( Targets[ Index ], ETeleportType::None, true );
	}

	const FVector AngularVelocity = mesh.GetPhysicsAngularVelocityInDegrees( mRagdollMeshPhysicsBoneName );
	mesh.SetAllPhysicsLinearVelocity( IsHeldUp ? mRagdollMeshVelocity : FMath::Lerp( Velocity, mRagdollMeshVelocity, DeltaSeconds ) );
	mesh.SetAllPhysicsAngularVelocityInRadians( FVector::DegreesToRadians( FMath::Lerp( AngularVelocity, mRagdollMeshAngularVelocity, DeltaSeconds ) ) );
	return true;
}
