/*
 * Implements the part of a magazine that its kinds of ammunition share: its tie to a weapon, its
 * networking and the tools for shots. InitializeAmmoType binds it to the weapon and starts its
 * tick, and OnAmmoTypeEjected undoes both. In between, changes of the weapon's state become calls
 * of OnBeginFire and OnEndFire. A shot is traced with TraceShot, whose hit then feeds
 * DealHitDamage and SpawnHitEffects. The object is no actor, so world, authority and remote calls
 * all come from the weapon, the instigator or the outer object.
 */
#include "Equipment/KRAmmoType.h"

#include "AI/KRNoise.h"
#include "AkAudioEvent.h"
#include "Animation/AnimInstance.h"
#include "Animation/AnimSequence.h"
#include "DamageTypes/KRDamageType.h"
#include "Engine/HitResult.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "Equipment/KRWeapon.h"
#include "GameFramework/Pawn.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInstance.h"
#include "Net/UnrealNetwork.h"
#include "Particles/ParticleSystem.h"
#include "Replication/KRSubObjectCalls.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAmmoType )

/** The trace channel of shots. */
static constexpr ECollisionChannel WeaponTraceChannel = ECC_GameTraceChannel6;

// ---------------------------------------------------------------------------------------------------------------------
// The object

void UKRAmmoType::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRAmmoType, mHasBeenInitialized );
	DOREPLIFETIME( UKRAmmoType, mAmmoTarget );
	DOREPLIFETIME( UKRAmmoType, mWeaponDamageMultiplier );
	DOREPLIFETIME( UKRAmmoType, mWeapon );
	DOREPLIFETIME( UKRAmmoType, mInstigator );
	DOREPLIFETIME( UKRAmmoType, mFiringTransform );
	DOREPLIFETIME( UKRAmmoType, mFiringDirection );
}

// The world comes from the instigator, so it is null until a weapon with an instigator has been
// set.
UWorld* UKRAmmoType::GetWorld() const { return IsValid( mInstigator ) ? mInstigator->GetWorld() : nullptr; }

// A plain UObject would run remote functions locally. The outer object is asked instead, as it
// knows its role in the network.
int32 UKRAmmoType::GetFunctionCallspace( UFunction* function, FFrame* stack )
{
	return IsValid( GetOuter() ) ? GetOuter()->GetFunctionCallspace( function, stack ) : int32( FunctionCallspace::Local );
}

bool UKRAmmoType::CallRemoteFunction( UFunction* function, void* parameters, FOutParmRec* outParms, FFrame* stack )
{
	// Only actors have a channel for remote calls, so the call travels through the holder. Without
	// a holder nothing is sent, and the result is false.
	AActor* const Holder = FindHolder();
	return IsValid( Holder ) && KRSubObjectCalls::Send( Holder, this, function, parameters, outParms, stack );
}

AActor* UKRAmmoType::FindHolder() const
{
	if( IsValid( mWeapon ) )
	{
		return mWeapon;
	}
	return mInstigator;
}

// Without a valid instigator this is false everywhere, so neither damage nor noise is produced.
bool UKRAmmoType::HasAuthority() const { return IsValid( mInstigator ) && mInstigator->HasAuthority(); }

// ---------------------------------------------------------------------------------------------------------------------
// The life of a magazine

void UKRAmmoType::InitializeAmmoType_Implementation( AKRWeapon* weapon, bool force )
{
	if( IsValid( weapon ) )
	{
		mWeapon = weapon;
		mInstigator = weapon->GetInstigator();
		// Takes a copy, so GetHitDamage works with the multiplier as it was at this moment.
		mWeaponDamageMultiplier = weapon->GetWeaponDamageMultiplier();
		// Adding it uniquely keeps a second initialization with the same weapon from reporting
		// each change twice.
		weapon->mOnWeaponStateChanged.AddUniqueDynamic( this, &UKRAmmoType::OnWeaponStateChanged );
	}
	else if( force )
	{
		// Initialization without a weapon has to be forced. Damage then stays unscaled, as the
		// multiplier is 1.
		mWeapon = nullptr;
		mInstigator = nullptr;
		mWeaponDamageMultiplier = 1.f;
	}
	else
	{
		UE_LOG( LogEquipment, Warning, TEXT( "%s: Weapon passed is invalid, aborting" ), *GetName() );
		return;
	}
	mHasBeenInitialized = true;
	// Comes last, because the level for the tick is taken from the weapon or instigator set above.
	RegisterTickFunction( true );
}

void UKRAmmoType::OnAmmoTypeEjected_Implementation()
{
	if( IsValid( mWeapon ) )
	{
		// Without this, the weapon would go on reporting its shots to a magazine that it no longer
		// holds.
		mWeapon->mOnWeaponStateChanged.RemoveDynamic( this, &UKRAmmoType::OnWeaponStateChanged );
	}
	RegisterTickFunction( false );
}

void UKRAmmoType::OnWeaponStateChanged( EWeaponState oldState, EWeaponState newState )
{
	if( oldState == newState )
	{
		return;
	}
	// Only entering or leaving the firing state matters. Changes between two other states call
	// neither event.
	if( newState == EWeaponState::EWS_Firing )
	{
		OnBeginFire();
	}
	else if( oldState == EWeaponState::EWS_Firing )
	{
		OnEndFire();
	}
}

void UKRAmmoType::RegisterTickFunction( bool shouldRegister )
{
	if( !shouldRegister )
	{
		mAmmoTickFunction.UnRegisterTickFunction();
		return;
	}
	// The check for an existing registration lets InitializeAmmoType run repeatedly.
	if( !mAmmoTickFunction.bCanEverTick || mAmmoTickFunction.IsTickFunctionRegistered() )
	{
		return;
	}
	// The tick needs a level. It comes from the weapon, else from the actor that owns this object,
	// and if that fails from the instigator.
	const AActor* const Holder = IsValid( mWeapon ) ? static_cast<AActor*>( mWeapon ) : GetTypedOuter<AActor>();
	ULevel* Level = IsValid( Holder ) ? Holder->GetLevel() : nullptr;
	if( !Level && IsValid( mInstigator ) )
	{
		Level = mInstigator->GetLevel();
	}
	if( !Level )
	{
		UE_LOG( LogEquipment, Error, TEXT( "Magazine Object \"%s\" could not register tick function because it was not possible to get a valid level." ),
			*GetName() );
		return;
	}
	// Set before registering, because ExecuteTick reaches the magazine only through Target.
	mAmmoTickFunction.Target = this;
	mAmmoTickFunction.RegisterTickFunction( Level );
}

void FAmmoTickFunction::ExecuteTick( float deltaTime, ELevelTick tickType, ENamedThreads::Type currentThread, const FGraphEventRef& completionGraphEvent )
{
	if( IsValid( Target ) )
	{
		Target->AmmoTick( deltaTime );
	}
}

FString FAmmoTickFunction::DiagnosticMessage() { return Target->GetFullName() + TEXT( "[AmmoTick]" ); }

void UKRAmmoType::AmmoTick_Implementation( float deltaSeconds ) {}

void UKRAmmoType::FireSecondary_Implementation() {}

void UKRAmmoType::OnBeginFire_Implementation() {}

void UKRAmmoType::OnEndFire_Implementation() {}

USkeletalMesh* UKRAmmoType::GetMagazineMeshWithCustomMaterials() const
{
	if( mMagazineMesh )
	{
		// The materials are set on the mesh object itself, not on a copy, so whatever else uses
		// the same object shows them too.
		mMagazineMesh->SetMaterials( mMagazineMeshMaterials );
	}
	return mMagazineMesh;
}

// ---------------------------------------------------------------------------------------------------------------------
// What the shots of all kinds have in common

void UKRAmmoType::FireAmmunition_Implementation()
{
	// The base version only makes the noise, and only on the server. It takes the place from
	// mFiringTransform, which must therefore be set before the call.
	if( HasAuthority() && mFiringNoise )
	{
		UKRNoise::MakeNoiseOfType( mFiringNoise, mInstigator, mFiringTransform.GetLocation() );
	}
}

void UKRAmmoType::PlayWeaponFireEffect()
{
	if( IsValid( mWeapon ) )
	{
		mWeapon->PlayFireEffect( this );
	}
}

// Fills out_hit even on a miss, so callers can use its location and distance either way. The
// result tells whether something was hit.
bool UKRAmmoType::TraceShot( const UWorld& world, FHitResult& out_hit, const FVector& start, const FVector& end ) const
{
	if( world.LineTraceSingleByChannel( out_hit, start, end, WeaponTraceChannel, MakeShotQuery() ) )
	{
		return true;
	}
	// Otherwise, an explosive shot into the air would go off at the origin of the world.
	out_hit.Location = out_hit.ImpactPoint = end;
	// The falloff reads this distance. A miss from (0, 0, 0) to (3000, 4000, 0) counts as 5000.
	out_hit.Distance = float( FVector::Dist( start, end ) );
	return false;
}

void UKRAmmoType::FindActorsInBox( TArray<FOverlapResult>& out_overlaps, const FVector& center, const FQuat& rotation, const FVector& halfExtent ) const
{
	// Uses the channel and the ignored actors of TraceShot, so an area finds the same kinds of
	// targets as a shot. The instigator must be valid, as GetWorld() depends on it.
	GetWorld()->OverlapMultiByChannel( out_overlaps, center, rotation, WeaponTraceChannel, FCollisionShape::MakeBox( halfExtent ), MakeShotQuery() );
}

FCollisionQueryParams UKRAmmoType::MakeShotQuery() const
{
	FCollisionQueryParams Params( SCENE_QUERY_STAT( WeaponShot ), false, mInstigator );
	// Off by default in the engine, and needed for hits to carry the surface's physical material.
	Params.bReturnPhysicalMaterial = true;
	Params.AddIgnoredActor( mWeapon );
	return Params;
}

float UKRAmmoType::GetDamageFalloffAtDistance( float distance ) const
{
	const FRichCurve* const Curve = mAmmoDamageFalloff.GetRichCurveConst();
	// The curve runs over the share of the effective range: 2500 of 10000 reads it at 0.25. Beyond
	// the range the input exceeds 1, and the curve's extrapolation decides. An empty curve means
	// full damage at any distance.
	return Curve->IsEmpty() ? 1.f : Curve->Eval( distance / mMaxAmmoEffectiveRange );
}

void UKRAmmoType::DealDamageOf( UKRDamageType& damageType, const FHitResult& hit, float amount ) const
{
	// The instigator may be gone by the time of the hit. The damage is then dealt without a
	// controller.
	damageType.ProcessDamage( hit, IsValid( mInstigator ) ? mInstigator->GetController() : nullptr, FindHolder(), amount, {} );
}

void UKRAmmoType::DealHitDamage( const FHitResult& hit ) const
{
	// Clients stop here, so that each hit is counted once, by the server.
	if( !HasAuthority() )
	{
		return;
	}
	for( UKRDamageType* const DamageType : mDamageTypesOnImpact )
	{
		if( IsValid( DamageType ) )
		{
			DealDamageOf( *DamageType, hit, GetHitDamage( *DamageType, hit ) );
		}
	}
}

float UKRAmmoType::GetHitDamage( const UKRDamageType& damageType, const FHitResult& hit ) const
{
	// A damage of 20 with a multiplier of 1.5 and a falloff of 0.5 gives 15.
	return damageType.mDamageAmount * mWeaponDamageMultiplier * GetDamageFalloffAtDistance( hit.Distance );
}

void UKRAmmoType::SpawnHitEffects( const FHitResult& hit ) const
{
	// Unlike the damage, effects do not ask for authority, so they appear on whichever machine
	// calls this. Empty entries in the list are skipped.
	for( UKRDamageType* const DamageType : mDamageTypesOnImpact )
	{
		if( IsValid( DamageType ) )
		{
			DamageType->SpawnEffects( hit, mInstigator );
		}
	}
}
