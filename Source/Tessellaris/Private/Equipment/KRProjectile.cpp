/*
 * Sets up a replicated projectile, steers it in flight and handles its health and its state after
 * loading. The setters for steering values act on the server and then call the handler that
 * clients run on replication, so both sides update the movement component in the same way. In
 * flight, Tick sums up the distance, and UpdateFlight reads gravity and homing strength from
 * curves. A stop of the movement component, by a hit or by lost health, leads to OnImpact_Native,
 * and the end of the life span to LifeSpanExpired.
 */
#include "Equipment/KRProjectile.h"

#include "Components/SphereComponent.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/DamageEvents.h"
#include "Engine/World.h"
#include "Equipment/KRAmmoTypeProjectile.h"
#include "Equipment/KRProjectileMovementComponent.h"
#include "Equipment/KRTimerOrNextTick.h"
#include "Equipment/KRWeapon.h"
#include "GameFramework/Controller.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/RotatingMovementComponent.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRProjectile )

static const FName NoCollisionProfile( TEXT( "NoCollision" ) );

AKRProjectile::AKRProjectile()
{
	mCollisionComp = CreateDefaultSubobject<USphereComponent>( TEXT( "SphereComp" ) );
	mCollisionComp->InitSphereRadius( 5.f );
	mCollisionComp->SetCollisionProfileName( TEXT( "Projectile" ) );
	mCollisionComp->SetCanEverAffectNavigation( false );
	// Together with the next line, this keeps characters from standing on a projectile or stepping
	// onto it.
	mCollisionComp->SetWalkableSlopeOverride( FWalkableSlopeOverride( WalkableSlope_Unwalkable, 0.f ) );
	mCollisionComp->CanCharacterStepUpOn = ECB_No;
	RootComponent = mCollisionComp;

	mProjectileMovement = CreateDefaultSubobject<UKRProjectileMovementComponent>( TEXT( "ProjectileComp" ) );
	mProjectileMovement->UpdatedComponent = mCollisionComp;
	mProjectileMovement->InitialSpeed = 2000.f;
	mProjectileMovement->MaxSpeed = 2000.f;
	mProjectileMovement->bRotationFollowsVelocity = false;
	mProjectileMovement->ProjectileGravityScale = 0.f;
	mProjectileMovement->bInterpMovement = true;
	mProjectileMovement->bInterpRotation = true;
	// UpdateFlight scales this maximum and writes the product back to the component, so the
	// unscaled value needs a place of its own.
	mMaxHomingAccelerationMagnitude = mProjectileMovement->HomingAccelerationMagnitude;

	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = true;
	PrimaryActorTick.TickGroup = TG_PrePhysics;
	bReplicates = true;
	bReplicateMovement = true;
}

void AKRProjectile::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The damage lists are not replicated. Clients take the damage types from the ammo descriptor
	// when they spawn effects.
	DOREPLIFETIME( AKRProjectile, mTargetActor );
	DOREPLIFETIME( AKRProjectile, mTargetLocation );
	DOREPLIFETIME( AKRProjectile, mMaxHomingAccelerationMagnitude );
	DOREPLIFETIME( AKRProjectile, mIsHomingProjectile );
	DOREPLIFETIME( AKRProjectile, mHasExploded );
	DOREPLIFETIME( AKRProjectile, mInitialVelocity );
	DOREPLIFETIME( AKRProjectile, mSourceAmmoDescriptor );
	DOREPLIFETIME( AKRProjectile, mProjectileLifespan );
	DOREPLIFETIME( AKRProjectile, mProjectileColor );
	DOREPLIFETIME( AKRProjectile, mProjectileStickspan );
	DOREPLIFETIME( AKRProjectile, mProjectileScale );
	DOREPLIFETIME( AKRProjectile, mGravityScaleOverLifespan );
	DOREPLIFETIME( AKRProjectile, mProjectileStartingHealth );
	DOREPLIFETIME( AKRProjectile, mHomingStrengthOverLifespan );
	DOREPLIFETIME( AKRProjectile, mHomingStrengthOverDistanceToTarget );
	DOREPLIFETIME( AKRProjectile, mIsAtRest );
}

void AKRProjectile::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	mProjectileMovement->OnProjectileBounce.AddUniqueDynamic( this, &AKRProjectile::OnBounce_Native );
	mProjectileMovement->OnProjectileStop.AddUniqueDynamic( this, &AKRProjectile::OnImpact_Native );
	IgnoreShooter();
	// Zero sets no timer: the projectile then lives until something else ends it.
	SetLifeSpan( mProjectileLifespan );
	mProjectileCurrentHealth = mProjectileStartingHealth;
}

void AKRProjectile::BeginPlay()
{
	// A client knows the shooter only now, with the first values from the server.
	IgnoreShooter();
	Super::BeginPlay();
}

void AKRProjectile::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// Undoes the ignore entries made by IgnoreShooter and on attachment, so that the lists of
	// shooter and parent do not grow with every projectile.
	SetIgnoredBy( GetInstigator(), false );
	SetIgnoredBy( GetAttachParentActor(), false );
	Super::EndPlay( endPlayReason );
}

void AKRProjectile::IgnoreShooter()
{
	// Ignoring works one way per call. The projectile skips the shooter here, and the shooter's
	// components skip the projectile next, so neither blocks the other when it moves.
	mCollisionComp->IgnoreActorWhenMoving( GetInstigator(), true );
	SetIgnoredBy( GetInstigator(), true );
	if( AKRWeapon* const Weapon = GetOwner<AKRWeapon>(); IsValid( Weapon ) )
	{
		mCollisionComp->IgnoreActorWhenMoving( Weapon, true );
	}
}

void AKRProjectile::SetIgnoredBy( const AActor* other, bool isIgnored )
{
	// A null actor gives an empty list, so callers pass instigator and parent unchecked.
	for( UPrimitiveComponent* const Primitive : TInlineComponentArray<UPrimitiveComponent*>( other ) )
	{
		Primitive->IgnoreActorWhenMoving( this, isIgnored );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Set-up

void AKRProjectile::SetSourceAmmoDescriptor( const UKRAmmoTypeProjectile* ammoDescriptor )
{
	if( mSourceAmmoDescriptor )
	{
		if( HasAuthority() )
		{
			// The old copy leaves the replication list before it is marked as garbage, or the list
			// would keep a dying object.
			RemoveReplicatedSubObject( mSourceAmmoDescriptor );
		}
		mSourceAmmoDescriptor->MarkAsGarbage();
		mSourceAmmoDescriptor = nullptr;
	}
	if( !ammoDescriptor )
	{
		return;
	}
	// The projectile owns a copy made with the given descriptor as template, so it can discard it
	// later without touching the caller's object. The cast is needed because NewObject takes a
	// non-const template.
	mSourceAmmoDescriptor = NewObject<UKRAmmoTypeProjectile>(
		this, ammoDescriptor->GetClass(), NAME_None, RF_NoFlags, const_cast<UKRAmmoTypeProjectile*>( ammoDescriptor ) );
	check( mSourceAmmoDescriptor );
	if( HasAuthority() )
	{
		AddReplicatedSubObject( mSourceAmmoDescriptor );
		ForceNetUpdate();
	}
}

void AKRProjectile::TakeDamageTypesFromAmmo()
{
	// SetSourceAmmoDescriptor does not do this, so the damage lists keep their old content until
	// this is called.
	if( mSourceAmmoDescriptor )
	{
		SetImpactDamageTypes( mSourceAmmoDescriptor->GetDamageTypesOnImpact() );
		SetEndOfLifeDamageTypes( mSourceAmmoDescriptor->GetDamageTypesEndOfLife() );
	}
}

void AKRProjectile::SetImpactDamageTypes( const TArray<UKRDamageType*>& damageTypes )
{
	mDamageTypesOnImpact = TArray<TObjectPtr<UKRDamageType>>( damageTypes );
}

void AKRProjectile::SetEndOfLifeDamageTypes( const TArray<UKRDamageType*>& damageTypes )
{
	mDamageTypesAtEndOfLife = TArray<TObjectPtr<UKRDamageType>>( damageTypes );
}

void AKRProjectile::SetInitialHealth( float newHealth )
{
	mProjectileStartingHealth = newHealth;
	// Both values are set, since PostInitializeComponents may already have copied the old one.
	mProjectileCurrentHealth = newHealth;
}

void AKRProjectile::SetIsHomingProjectile( bool isHoming )
{
	if( HasAuthority() )
	{
		// Assigning on the server triggers no handler there, so it is called by hand. The setters
		// below follow the same pattern.
		mIsHomingProjectile = isHoming;
		OnRep_IsHomingProjectile();
	}
}

void AKRProjectile::OnRep_IsHomingProjectile() { mProjectileMovement->bIsHomingProjectile = mIsHomingProjectile; }

void AKRProjectile::SetMaximumHomingAccelerationMagnitude( float magnitude )
{
	if( HasAuthority() )
	{
		mMaxHomingAccelerationMagnitude = magnitude;
		OnRep_MaxHomingAccelerationMagnitude();
	}
}

void AKRProjectile::OnRep_MaxHomingAccelerationMagnitude() { mProjectileMovement->HomingAccelerationMagnitude = mMaxHomingAccelerationMagnitude; }

void AKRProjectile::SetTargetActor( AActor* target )
{
	if( HasAuthority() )
	{
		mTargetActor = target;
		OnRep_TargetActor();
	}
}

void AKRProjectile::OnRep_TargetActor() { mProjectileMovement->HomingTargetComponent = IsValid( mTargetActor ) ? mTargetActor->GetRootComponent() : nullptr; }

void AKRProjectile::SetTargetLocation( FVector location )
{
	if( HasAuthority() )
	{
		mTargetLocation = location;
		OnRep_TargetLocation();
	}
}

// From now on the location takes precedence over the target actor while homing, even if it is the
// zero vector.
void AKRProjectile::OnRep_TargetLocation() { mProjectileMovement->SetHomingTargetLocation( mTargetLocation ); }

void AKRProjectile::SetInitialVelocity( FVector velocity )
{
	if( HasAuthority() )
	{
		mInitialVelocity = velocity;
		OnRep_InitialVelocity();
	}
}

void AKRProjectile::OnRep_InitialVelocity()
{
	mProjectileMovement->InitialSpeed = -1.f; // Otherwise, the component scales the velocity to that speed.
	mProjectileMovement->Velocity = mInitialVelocity;
	mProjectileMovement->UpdateComponentVelocity();
	if( mProjectileMovement->UpdatedPrimitive )
	{
		mProjectileMovement->UpdatedPrimitive->SetPhysicsLinearVelocity( mInitialVelocity );
	}
}

void AKRProjectile::SetAndEnableRotation( float scale )
{
	// The component is made once and reused; a later call only changes the rate. A scale of 0.5
	// turns 360 degrees a second into 180.
	if( !IsValid( mRotatingMovementComp ) )
	{
		mRotatingMovementComp = NewObject<URotatingMovementComponent>( this );
		mRotatingMovementComp->RegisterComponent();
	}
	mRotatingMovementComp->RotationRate = mThrowRotation * scale;
	mRotatingMovementComp->SetComponentTickEnabled( true );
}

// ---------------------------------------------------------------------------------------------------------------------
// The flight

void AKRProjectile::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	// The path length counts, not the distance from the start: 0.05 seconds at 2000 units a second
	// add 100. The damage falloff on impact is read from this sum.
	mTraveledDistance += deltaSeconds * float( mProjectileMovement->Velocity.Size() );
	if( !mProjectileMovement->HasStoppedSimulation() )
	{
		UpdateFlight();
	}
}

void AKRProjectile::UpdateFlight()
{
	// Goes from 0 at creation to 1 at the end of life, so 3 of 12 seconds give 0.25. Without a
	// life span it stays 0, which avoids a division by zero.
	const float LifeFraction = mProjectileLifespan > 0.f ? GetGameTimeSinceCreation() / mProjectileLifespan : 0.f;
	// A curve without keys returns the given default, here the present scale, so gravity stays as
	// it was set.
	mProjectileMovement->ProjectileGravityScale = mGravityScaleOverLifespan.GetRichCurveConst()->Eval(
		LifeFraction, mProjectileMovement->ProjectileGravityScale );
	if( !mIsHomingProjectile )
	{
		return;
	}
	float Strength = mHomingStrengthOverLifespan.GetRichCurveConst()->Eval( LifeFraction, 1.f );
	if( IsValid( mTargetActor ) )
	{
		// This curve is read by distance, not by time. The strengths multiply: 0.5 by time and 0.8
		// by distance leave 400 of a maximum of 1000.
		Strength *= mHomingStrengthOverDistanceToTarget.GetRichCurveConst()->Eval( GetDistanceTo( mTargetActor ), 1.f );
	}
	mProjectileMovement->HomingAccelerationMagnitude = Strength * mMaxHomingAccelerationMagnitude;
}

void AKRProjectile::PostNetReceiveLocationAndRotation()
{
	// After the flight, the movement component moves nothing any more.
	if( mProjectileMovement->UpdatedComponent && mProjectileMovement->GetInterpolatedComponent() )
	{
		// Moves the root to the server's position, while the interpolated component catches up
		// smoothly instead of jumping.
		mProjectileMovement->MoveInterpolationTarget( GetReplicatedMovement().Location, GetReplicatedMovement().Rotation );
	}
	else
	{
		Super::PostNetReceiveLocationAndRotation();
	}
}

void AKRProjectile::OnRep_IsAtRest()
{
	if( mIsAtRest )
	{
		mCollisionComp->SetCollisionProfileName( NoCollisionProfile );
		// Stopping comes before the component is released, because clearing the velocity also has
		// to reach the updated component.
		mProjectileMovement->StopMovementImmediately();
		mProjectileMovement->SetUpdatedComponent( nullptr );
	}
}

void AKRProjectile::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	if( mSourceAmmoDescriptor )
	{
		AddReplicatedSubObject( mSourceAmmoDescriptor );
		TakeDamageTypesFromAmmo();
		mProjectileLifespan = mSourceAmmoDescriptor->GetProjectileLifespan();
		mProjectileStickspan = mSourceAmmoDescriptor->GetProjectileStickspan();
		// The life span starts anew in full, not with the time that was left.
		SetLifeSpan( mProjectileLifespan );
	}
	// A loaded projectile does not fly on, even if it was saved in mid-air. The handler freezes it
	// without dealing damage or playing effects.
	mIsAtRest = true;
	OnRep_IsAtRest();
}

// ---------------------------------------------------------------------------------------------------------------------
// Health and the secondary trigger

float AKRProjectile::TakeDamage( float damageAmount, const FDamageEvent& damageEvent, AController* eventInstigator, AActor* damageCauser )
{
	// Classes are compared exactly, so a subclass counts as another type. With the flag off,
	// projectiles of one class cannot wear each other down.
	if( IsValid( damageCauser ) && damageCauser->GetClass() == GetClass() && !mCanTriggerExplodeBySameClass )
	{
		return 0.f;
	}
	mProjectileCurrentHealth -= damageAmount;
	if( mHasExploded || mProjectileCurrentHealth == 0.f )
	{
		return 0.f;
	}
	if( mProjectileCurrentHealth < 0.f && !mProjectileMovement->HasStoppedSimulation() )
	{
		FHitResult Hit;
		FVector ImpulseDirection;
		damageEvent.GetBestHitInfo( this, eventInstigator, Hit, ImpulseDirection );
		// Health 10 and damage 15 leave -5: the stop event fires with the projectile's own hit,
		// and OnImpact_Native treats it as an impact.
		mProjectileMovement->StopSimulating( Hit );
	}
	return Super::TakeDamage( damageAmount, damageEvent, eventInstigator, damageCauser );
}

void AKRProjectile::TriggerSecondaryWithDelay( float delayTime )
{
	KRTimerOrNextTick::Set( mSecondaryTriggerDelayTimer, this, &AKRProjectile::TriggerSecondary, delayTime );
}
