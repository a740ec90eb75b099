/*
 * Handles the two ends of a projectile's flight and life. On a stop, the server tries to stick the
 * projectile to what was hit, deals the impact damage, may set a new life span and tells the other
 * machines to stop and show the hit. When the life span runs out, LifeSpanExpired deals the
 * end-of-life damage, hides the projectile and keeps it for a few seconds, until a second expiry
 * removes it. Damage, noise and cluster spawning belong to the server, while effects also run on
 * clients.
 */
#include "Equipment/KRProjectile.h"

#include "AI/KRNoise.h"
#include "Character/KRCharacterBase.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/SphereComponent.h"
#include "Creature/KRCreature.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/World.h"
#include "Equipment/KRAmmoTypeProjectile.h"
#include "Equipment/KRProjectileMovementComponent.h"
#include "Equipment/KRWeapon.h"
#include "KRLogCategories.h"
#include "WheeledVehicles/KRVehicle.h"

// ---------------------------------------------------------------------------------------------------------------------
// The impact

void AKRProjectile::OnImpact_Native( const FHitResult& hitResult )
{
	// Unbinding first makes this run once, even if something below stops the projectile again.
	mProjectileMovement->OnProjectileStop.RemoveDynamic( this, &AKRProjectile::OnImpact_Native );
	if( !HasAuthority() )
	{
		return;
	}
	mIsAtRest = true;
	// The attachment precedes the damage, which may destroy the actor that was hit.
	const bool WasAttached = mAttachOnImpact && hitResult.bBlockingHit && AttachProjectileToImpactActor( hitResult );
	DealImpactDamages( hitResult );
	// A negative span leaves the running life span untouched, so the projectile stays for the rest
	// of it.
	if( mProjectileStickspan >= 0.f )
	{
		DisableAndSetLifeSpan();
	}
	MakeNoiseAsOwner( mImpactNoise );
	Multicast_OnImpact( hitResult, WasAttached );
}

void AKRProjectile::DisableAndSetLifeSpan()
{
	constexpr float MinStickspan = 0.1f;
	mProjectileMovement->StopMovementImmediately();
	// The minimum matters for a span of 0: passing 0 to SetLifeSpan would clear the timer, and the
	// projectile would not expire. It gets 0.1 seconds instead.
	SetLifeSpan( FMath::Max( MinStickspan, mProjectileStickspan ) );
}

void AKRProjectile::Multicast_OnImpact_Implementation( const FHitResult& hitResult, bool wasAttached )
{
	static const FName NoCollision( TEXT( "NoCollision" ) );
	mCollisionComp->SetCollisionProfileName( NoCollision );
	// A client may not have reached the hit itself; this stops it with the server's result.
	if( !mProjectileMovement->HasStoppedSimulation() )
	{
		mProjectileMovement->StopSimulating( hitResult );
	}
	// The flag comes from the server, because clients return from OnImpact_Native before the
	// attachment. Projectile and parent are then told to ignore each other when they move, and
	// EndPlay undoes the parent's side.
	if( wasAttached )
	{
		PlayAttachEffect();
		AActor* const Parent = GetAttachParentActor();
		for( UPrimitiveComponent* const Primitive : TInlineComponentArray<UPrimitiveComponent*>( this ) )
		{
			Primitive->IgnoreActorWhenMoving( Parent, true );
		}
		SetIgnoredBy( Parent, true );
	}
	OnImpact( hitResult );
}

// ---------------------------------------------------------------------------------------------------------------------
// Sticking to what was hit

bool AKRProjectile::AttachProjectileToImpactActor( const FHitResult& hitResult )
{
	AActor* const HitActor = hitResult.GetActor();
	// A projectile that was shot down names itself.
	if( !IsValid( HitActor ) || HitActor == this )
	{
		return false;
	}
	const FAttachmentTransformRules Rules( EAttachmentRule::KeepWorld, true );
	// Characters and vehicles come first, since the plain mesh branch only picks the closest bone
	// and would skip their search for the body surface.
	if( const AKRCharacterBase* const Character = Cast<AKRCharacterBase>( HitActor ) )
	{
		AttachToCharacter( *Character, hitResult );
	}
	else if( const AKRVehicle* const Vehicle = Cast<AKRVehicle>( HitActor ) )
	{
		AttachToVehicle( *Vehicle, hitResult );
	}
	else if( USkeletalMeshComponent* const Mesh = HitActor->FindComponentByClass<USkeletalMeshComponent>() )
	{
		AttachToComponent( Mesh, Rules, Mesh->FindClosestBone( hitResult.Location ) );
	}
	else
	{
		AttachToActor( HitActor, Rules );
	}
	return true;
}

void AKRProjectile::AttachToCharacter( const AKRCharacterBase& character, const FHitResult& hitResult )
{
	const FAttachmentTransformRules Rules( EAttachmentRule::KeepWorld, true );
	USkeletalMeshComponent* const Mesh = character.GetMesh3P();
	if( !IsValid( Mesh ) )
	{
		AttachToComponent( hitResult.GetComponent() ? hitResult.GetComponent() : character.GetRootComponent(), Rules );
		return;
	}
	FVector BoneLocation;
	// The last argument limits the search to bones with a body in the physics asset.
	const FName Bone = Mesh->FindClosestBone( hitResult.Location, &BoneLocation, 0.f, true );
	if( !Bone.IsNone() )
	{
		// The projectile has hit the capsule. It moves on towards the bone, until it touches the body.
		constexpr double MinDistanceSquared = 0.01;
		const FVector Outwards = ( hitResult.Location - BoneLocation ).GetSafeNormal( MinDistanceSquared );
		FCollisionQueryParams Params( SCENE_QUERY_STAT( StickToCharacter ), true, this );
		Params.AddIgnoredComponent( hitResult.GetComponent() );
		FHitResult BodyHit;
		const bool IsBodyHit = GetWorld()->LineTraceSingleByObjectType( BodyHit, hitResult.Location, BoneLocation, ECC_Pawn, Params );
		const FVector Surface = IsBodyHit ? BodyHit.ImpactPoint : BoneLocation;
		// The centre is set one radius outside the surface, so the sphere just touches it: a
		// surface 12 from the bone and a radius of 5 put it at 17. If the trace finds no body, the
		// bone stands in for the surface. The last argument skips the overlap check, which could
		// refuse or shift the place.
		TeleportTo( Surface + Outwards * mCollisionComp->GetScaledSphereRadius(), GetActorRotation(), false, true );
	}
	AttachToComponent( Mesh, Rules, Bone );
}

void AKRProjectile::AttachToVehicle( const AKRVehicle& vehicle, const FHitResult& hitResult )
{
	USkeletalMeshComponent* const Mesh = vehicle.GetMesh();
	if( !IsValid( Mesh ) )
	{
		return;
	}
	constexpr double TraceLength = 50.0;
	FVector BoneLocation;
	const FName Bone = Mesh->FindClosestBone( hitResult.Location, &BoneLocation, 0.f, true );
	// Without a bone, there is nothing to trace towards, and the projectile stays where it has hit.
	const FVector Inwards = Bone.IsNone() ? FVector::ZeroVector : ( BoneLocation - hitResult.Location ).GetSafeNormal();
	FCollisionQueryParams Params( SCENE_QUERY_STAT( StickToVehicle ), true, this );
	// The component that was hit may be a shape around the mesh and would catch the trace, but the
	// mesh itself must stay traceable.
	if( hitResult.GetComponent() != Mesh )
	{
		Params.AddIgnoredComponent( hitResult.GetComponent() );
	}
	TArray<FHitResult> Hits;
	GetWorld()->LineTraceMultiByObjectType( Hits, hitResult.Location, hitResult.Location + Inwards * TraceLength, ECC_Vehicle, Params );
	if( Hits.IsEmpty() )
	{
		// The trace found nothing, so the projectile stays at the point of impact and follows the
		// mesh as a whole.
		AttachToComponent( Mesh, FAttachmentTransformRules( EAttachmentRule::KeepWorld, true ) );
		return;
	}
	// The hits come in order of distance, so the last one is the deepest surface within 50 units
	// of the impact.
	TeleportTo( Hits.Last().ImpactPoint + Inwards * mCollisionComp->GetScaledSphereRadius(), GetActorRotation(), false, true );
	AttachToComponent(
		Mesh, FAttachmentTransformRules( EAttachmentRule::KeepWorld, EAttachmentRule::SnapToTarget, EAttachmentRule::KeepWorld, true ), Hits.Last().BoneName );
}

// ---------------------------------------------------------------------------------------------------------------------
// Damage

float AKRProjectile::GetOwnerDamageMultiplier() const
{
	const AKRWeapon* const Weapon = GetOwner<AKRWeapon>();
	return IsValid( Weapon ) ? Weapon->GetWeaponDamageMultiplier() : 1.f;
}

void AKRProjectile::ProcessDamages( const TArray<TObjectPtr<UKRDamageType>>& damageTypes, const FHitResult& hitResult, float multiplier )
{
	TArray<AActor*> IgnoredActors;
	// A creature that owns the projectile is exempt from its damage; other owners are not put on
	// the list.
	if( GetOwner() && GetOwner()->IsA<AKRCreature>() )
	{
		IgnoredActors.Add( GetOwner() );
	}
	// The damage may change the lists, by destroying the weapon or the projectile itself.
	const TArray<TObjectPtr<UKRDamageType>> DamageTypes = damageTypes;
	for( UKRDamageType* const DamageType : DamageTypes )
	{
		if( IsValid( DamageType ) )
		{
			// An amount of 20 with a weapon multiplier of 1.5 and a falloff of 0.5 becomes 15.
			DamageType->ProcessDamage( hitResult, GetInstigatorController(), this, DamageType->mDamageAmount * multiplier, IgnoredActors );
		}
	}
}

void AKRProjectile::DealImpactDamages( const FHitResult& hitResult )
{
	const float Falloff = IsValid( mSourceAmmoDescriptor ) ? mSourceAmmoDescriptor->GetDamageFalloffAtDistance( mTraveledDistance ) : 1.f;
	ProcessDamages( mDamageTypesOnImpact, hitResult, GetOwnerDamageMultiplier() * Falloff );
	Multicast_SpawnImpactDamageEffects( hitResult );
}

void AKRProjectile::DealEndOfLifeDamages( const FHitResult& hitResult )
{
	ProcessDamages( mDamageTypesAtEndOfLife, hitResult, GetOwnerDamageMultiplier() );
	MakeNoiseAsOwner( mExplodeNoise );
	// Replicates to clients, where OnRep_Exploded hides the projectile and calls OnExplode. The
	// server does both itself in the next lines.
	mHasExploded = true;
	SetActorHiddenInGame( true );
	OnExplode();
	Multicast_SpawnEndOfLifeDamageEffects( hitResult );
}

void AKRProjectile::MakeNoiseAsOwner( TSubclassOf<UKRNoise> noiseClass ) const
{
	if( noiseClass && IsValid( GetOwner() ) )
	{
		UKRNoise::MakeNoiseOfType( noiseClass, GetOwner(), GetActorLocation() );
	}
}

void AKRProjectile::Multicast_SpawnImpactDamageEffects_Implementation( const FHitResult& hitResult )
{
	// Only the server can rely on its damage list. Clients read the types from the replicated
	// descriptor and show nothing without one.
	if( HasAuthority() )
	{
		SpawnDamageEffects( TArray<UKRDamageType*>( mDamageTypesOnImpact ), hitResult );
	}
	else if( IsValid( mSourceAmmoDescriptor ) )
	{
		SpawnDamageEffects( mSourceAmmoDescriptor->GetDamageTypesOnImpact(), hitResult );
	}
}

void AKRProjectile::Multicast_SpawnEndOfLifeDamageEffects_Implementation( const FHitResult& hitResult )
{
	if( HasAuthority() )
	{
		SpawnDamageEffects( TArray<UKRDamageType*>( mDamageTypesAtEndOfLife ), hitResult );
	}
	else if( IsValid( mSourceAmmoDescriptor ) )
	{
		SpawnDamageEffects( mSourceAmmoDescriptor->GetDamageTypesEndOfLife(), hitResult );
	}
}

void AKRProjectile::SpawnDamageEffects( const TArray<UKRDamageType*>& damageTypes, const FHitResult& hitResult )
{
	for( UKRDamageType* const DamageType : damageTypes )
	{
		if( IsValid( DamageType ) )
		{
			DamageType->SpawnEffects( hitResult, this );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The explosion

void AKRProjectile::LifeSpanExpired()
{
	const UWorld* const World = GetWorld();
	// The second expiry ends here, because the first one has set mHasExploded, and the engine then
	// destroys the actor.
	if( mHasExploded || !World || !World->HasBegunPlay() )
	{
		Super::LifeSpanExpired();
		return;
	}
	constexpr float SecondsUntilDestroyed = 5.f;
	// No trace led to this hit, so it is filled by hand: it lies at the projectile, faces
	// backwards and names the actor it sticks to, if there is one.
	FHitResult Hit( 1.f );
	Hit.ImpactPoint = GetActorLocation();
	Hit.ImpactNormal = -GetActorForwardVector();
	Hit.HitObjectHandle = GetAttachParentActor();
	// An explosion that stops the projectile must not count as an impact and deal that damage too.
	mProjectileMovement->OnProjectileStop.RemoveDynamic( this, &AKRProjectile::OnImpact_Native );
	DealEndOfLifeDamages( Hit );
	SetActorEnableCollision( false );
	// The hidden actor has to outlive the explosion, since destroying it at once could leave
	// clients without the replicated flag and the effects.
	SetLifeSpan( SecondsUntilDestroyed );
}

void AKRProjectile::OnRep_Exploded()
{
	if( mHasExploded )
	{
		SetActorHiddenInGame( true );
		OnExplode();
	}
}

void AKRProjectile::OnExplode_Implementation()
{
	PlayExplosionEffects();
	// The cluster projectiles replicate, so a client that spawned its own would see them twice.
	if( HasAuthority() && mClusterProjectileClass )
	{
		SpawnClusterProjectiles();
	}
}

void AKRProjectile::SpawnClusterProjectiles()
{
	// An interval with Min above Max yields no projectiles.
	const int32 NumProjectiles = mNumClusterProjectiles.IsValid() ? FMath::RandRange( mNumClusterProjectiles.Min, mNumClusterProjectiles.Max ) : 0;
	const FTransform SpawnTransform( GetActorLocation() + FVector( 0.0, 0.0, 100.0 ) );
	mClusterUpVector = mClusterUpVector.IsNearlyZero() ? FVector::UpVector : mClusterUpVector.GetSafeNormal();

	TArray<AKRProjectile*> Spawned;
	float Angle = 0.f;
	for( int32 Index = 0; Index < NumProjectiles; ++Index )
	{
		AKRProjectile* const Projectile = GetWorld()->SpawnActorDeferred<AKRProjectile>(
			mClusterProjectileClass, SpawnTransform, GetOwner(), nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn );
		if( !Projectile )
		{
			UE_LOG( LogGame, Error, TEXT( "%s: Failed to spawn cluster projectile of type: %s" ), *GetName(), *mClusterProjectileClass->GetName() );
			continue;
		}
		const auto Draw = []( const FFloatInterval& interval ) { return FMath::Lerp( interval.Min, interval.Max, FMath::FRand() ); };
		// The angle adds up from one projectile to the next, which spreads them around the axis:
		// three steps of 120 degrees give 120, 240 and 360.
		Angle += Draw( mClusterProjectileSpreadIntervalAngle );
		const FVector Sideways = GetActorRightVector().RotateAngleAxis( Angle, mClusterUpVector ) * Draw( mClusterProjectileSidewaysLaunchSpeed );
		const FVector Upwards = mClusterUpVector * Draw( mClusterProjectileVerticalLaunchSpeed );

		// Set between the deferred spawn and FinishSpawning, target and colour are in place when
		// BeginPlay runs.
		Projectile->SetTargetActor( mTargetActor );
		Projectile->SetTargetLocation( GetTargetLocation() );
		Projectile->mProjectileColor = mProjectileColor;
		Projectile->FinishSpawning( SpawnTransform );
		Projectile->SetInitialVelocity( Sideways + Upwards );
		Projectile->OnSpawnedAsClusterProjectile();
		Spawned.Add( Projectile );
	}
	for( AKRProjectile* const Projectile : Spawned )
	{
		for( AKRProjectile* const Other : Spawned )
		{
			if( Other != Projectile )
			{
				// All start from the same point and could hit each other at once. An entry covers
				// only the moves of its own component, so each pair is set both ways: 3
				// projectiles need 6 entries.
				Projectile->mCollisionComp->IgnoreActorWhenMoving( Other, true );
			}
		}
	}
}

void AKRProjectile::OnSpawnedAsClusterProjectile_Implementation() {}
