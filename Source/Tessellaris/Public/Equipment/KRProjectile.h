#pragma once

#include "Curves/CurveFloat.h"
#include "Engine/TimerHandle.h"
#include "GameFramework/Actor.h"
#include "Math/Interval.h"
#include "Save/KRSaveInterface.h"
#include "KRProjectile.generated.h"

class AKRCharacterBase;
class AKRVehicle;
class UKRAmmoTypeProjectile;
class UKRDamageType;
class UKRNoise;
class UKRProjectileMovementComponent;
class URotatingMovementComponent;
class USkeletalMeshComponent;
class USphereComponent;

/**
 * What projectile ammunition fires. It flies until it hits something or its life span is over. Then it stays for its stick span, explodes, and is destroyed
 * five seconds later.
 *
 * The ammunition sets the values between the deferred spawn and its end. Every machine flies the projectile, and the server decides what it does. Clients
 * read the effects of the damage types from a copy of the ammunition, which replicates as a subobject.
 */
UCLASS()
class TESSELLARIS_API AKRProjectile : public AActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRProjectile();

	void PostInitializeComponents() override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaSeconds ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	/** Explodes at the first expiry, and destroys the projectile at the second. */
	void LifeSpanExpired() override;
	void PostNetReceiveLocationAndRotation() override;
	float TakeDamage( float damageAmount, const FDamageEvent& damageEvent, AController* eventInstigator, AActor* damageCauser ) override;

	/** Only some kinds of projectiles are saved. */
	bool ShouldSave_Implementation() const override { return false; }
	bool NeedTransform_Implementation() override { return true; }
	/** Leaves the projectile at rest, with the damage types and spans of its ammunition and with a new life span. */
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	// --- Set-up. The functions for homing, velocity and health do nothing on a client ---

	/** Keeps a copy of the ammunition in place of the previous one; null for none. */
	void SetSourceAmmoDescriptor( const UKRAmmoTypeProjectile* ammoDescriptor );
	void SetInitialHealth( float newHealth );
	void SetIsHomingProjectile( bool isHoming );
	void SetMaximumHomingAccelerationMagnitude( float magnitude );
	void SetTargetActor( AActor* target );
	void SetTargetLocation( FVector location );
	void SetInitialVelocity( FVector velocity );
	/** Spins the projectile with its throw rotation, multiplied by scale. */
	void SetAndEnableRotation( float scale );

	UFUNCTION( BlueprintCallable, Category = "Projectile" )
	void SetCurveGravityScaleOverLifespan( const FRuntimeFloatCurve& curve ) { mGravityScaleOverLifespan = curve; }
	UFUNCTION( BlueprintCallable, Category = "Projectile" )
	void SetCurveHomingStrengthOverLifespan( const FRuntimeFloatCurve& curve ) { mHomingStrengthOverLifespan = curve; }
	UFUNCTION( BlueprintCallable, Category = "Projectile" )
	void SetCurveHomingStrengthOverDistanceToTarget( const FRuntimeFloatCurve& curve ) { mHomingStrengthOverDistanceToTarget = curve; }
	/** Takes both lists of damage types from the copy of the ammunition. */
	void TakeDamageTypesFromAmmo();
	void SetImpactDamageTypes( const TArray<UKRDamageType*>& damageTypes );
	void SetEndOfLifeDamageTypes( const TArray<UKRDamageType*>& damageTypes );

	UFUNCTION( BlueprintPure, Category = "Projectile" )
	FVector GetProjectileTargetLocation() const { return mTargetLocation; }
	UFUNCTION( BlueprintPure, Category = "Projectile" )
	FRotator GetThrowRotation() const { return mThrowRotation; }
	UFUNCTION( BlueprintPure, Category = "Projectile" )
	bool CanBeHitByHomingAmmo() const { return mCanBeHitByHomingAmmo; }
	UFUNCTION( BlueprintPure, Category = "Projectile" )
	USphereComponent* GetCollisionSphere() const { return mCollisionComp; }
	UFUNCTION( BlueprintPure, Category = "Projectile" )
	UKRProjectileMovementComponent* GetProjectileMovement() const { return mProjectileMovement; }
	UFUNCTION( BlueprintPure, Category = "Projectile" )
	bool HasExploded() const { return mHasExploded; }

	// --- What subclasses do differently ---

	/** A second effect that the weapon triggers from afar. */
	virtual void TriggerSecondary() {}
	virtual void TriggerSecondaryWithDelay( float delayTime );

	/** The seconds until the projectile explodes. 0 means never. */
	UPROPERTY( EditDefaultsOnly, Replicated, Category = "Projectile" )
	float mProjectileLifespan = 10.f;

	/** The seconds until the projectile explodes after an impact. A negative value leaves the rest of its life span. */
	UPROPERTY( EditDefaultsOnly, Replicated, Category = "Projectile" )
	float mProjectileStickspan = 5.f;

	/** The colour and the scale are for the looks, which content makes. */
	UPROPERTY( SaveGame, Replicated, BlueprintReadOnly, Category = "Projectile" )
	FLinearColor mProjectileColor = FLinearColor( 0.f, 0.f, 0.f, 0.f );

	UPROPERTY( SaveGame, Replicated, BlueprintReadOnly, Category = "Projectile" )
	float mProjectileScale = 0.f;

protected:
	/** Handles the end of the flight. Every machine calls this once, but clients only learn of the impact from Multicast_OnImpact. */
	UFUNCTION()
	virtual void OnImpact_Native( const FHitResult& hitResult );
	UFUNCTION()
	virtual void OnBounce_Native( const FHitResult& hitResult, const FVector& hitVelocity ) { OnBounce( hitResult, hitVelocity ); }
	/** Both run on the server only. */
	virtual void DealImpactDamages( const FHitResult& hitResult );
	virtual void DealEndOfLifeDamages( const FHitResult& hitResult );
	/** Stops the flight, and lets the projectile explode after its stick span. */
	void DisableAndSetLifeSpan();

	/** Called on every machine when the projectile explodes. On the server, also spawns the cluster projectiles. */
	UFUNCTION( BlueprintNativeEvent, Category = "Projectile" )
	void OnExplode();
	/** Called on the server when the projectile is one of those that another one has scattered. */
	UFUNCTION( BlueprintNativeEvent, Category = "Projectile" )
	void OnSpawnedAsClusterProjectile();

	/** Only content answers these four. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Projectile" )
	void OnImpact( const FHitResult& hitResult );
	UFUNCTION( BlueprintImplementableEvent, Category = "Projectile" )
	void OnBounce( const FHitResult& hitResult, const FVector& hitVelocity );
	UFUNCTION( BlueprintImplementableEvent, Category = "Projectile" )
	void PlayAttachEffect();
	UFUNCTION( BlueprintImplementableEvent, Category = "Projectile" )
	void PlayExplosionEffects();

	UFUNCTION( NetMulticast, Reliable )
	void Multicast_OnImpact( const FHitResult& hitResult, bool wasAttached );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_SpawnImpactDamageEffects( const FHitResult& hitResult );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_SpawnEndOfLifeDamageEffects( const FHitResult& hitResult );

	/** Whether projectiles of exactly this class can damage each other. */
	UPROPERTY( EditDefaultsOnly, Category = "Projectile" )
	bool mCanTriggerExplodeBySameClass = false;

	UPROPERTY( EditDefaultsOnly, Category = "Projectile" )
	bool mCanBeHitByHomingAmmo = false;

	/** Created when it is first needed. */
	UPROPERTY( VisibleDefaultsOnly, Category = "Projectile" )
	TObjectPtr<URotatingMovementComponent> mRotatingMovementComp;

	/** The projectiles that an explosion scatters. They fly up along the up vector and sideways around it, each one some angle after the last. */
	UPROPERTY( EditDefaultsOnly, Category = "Cluster" )
	TSubclassOf<AKRProjectile> mClusterProjectileClass;

	UPROPERTY( EditDefaultsOnly, Category = "Cluster" )
	FInt32Interval mNumClusterProjectiles{ 0, 0 };

	UPROPERTY( EditDefaultsOnly, Category = "Cluster" )
	FFloatInterval mClusterProjectileSpreadIntervalAngle{ 0.f, 360.f };

	UPROPERTY( EditDefaultsOnly, Category = "Cluster" )
	FFloatInterval mClusterProjectileSidewaysLaunchSpeed{ 500.f, 1000.f };

	UPROPERTY( EditDefaultsOnly, Category = "Cluster" )
	FFloatInterval mClusterProjectileVerticalLaunchSpeed{ 500.f, 1000.f };

	UPROPERTY( EditDefaultsOnly, Category = "Cluster" )
	FVector mClusterUpVector = FVector::UpVector;

	/** The spin in degrees per second, at a scale of 1. */
	UPROPERTY( EditDefaultsOnly, Category = "Projectile" )
	FRotator mThrowRotation = FRotator::ZeroRotator;

	UPROPERTY( ReplicatedUsing=OnRep_TargetActor )
	TObjectPtr<AActor> mTargetActor;

	UPROPERTY( ReplicatedUsing=OnRep_TargetLocation )
	FVector mTargetLocation = FVector::ZeroVector;

	UPROPERTY( ReplicatedUsing=OnRep_IsHomingProjectile )
	bool mIsHomingProjectile = false;

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<UKRAmmoTypeProjectile> mSourceAmmoDescriptor;

	UPROPERTY( EditDefaultsOnly, Instanced, Category = "Damage" )
	TArray<TObjectPtr<UKRDamageType>> mDamageTypesOnImpact;

	UPROPERTY( EditDefaultsOnly, Instanced, Category = "Damage" )
	TArray<TObjectPtr<UKRDamageType>> mDamageTypesAtEndOfLife;

	/** The gravity scale, over the share of the life span that has passed. */
	UPROPERTY( EditDefaultsOnly, Replicated, Category = "Projectile" )
	FRuntimeFloatCurve mGravityScaleOverLifespan;

	UPROPERTY( ReplicatedUsing=OnRep_MaxHomingAccelerationMagnitude )
	float mMaxHomingAccelerationMagnitude = 0.f;

	/** Two factors for the homing acceleration: one over the share of the life span that has passed, and one over the distance to the target actor. */
	UPROPERTY( EditDefaultsOnly, Replicated, Category = "Homing" )
	FRuntimeFloatCurve mHomingStrengthOverLifespan;

	UPROPERTY( EditDefaultsOnly, Replicated, Category = "Homing" )
	FRuntimeFloatCurve mHomingStrengthOverDistanceToTarget;

	UPROPERTY( EditDefaultsOnly, Replicated, Category = "Projectile" )
	float mProjectileStartingHealth = 1.f;

	UPROPERTY( SaveGame )
	float mProjectileCurrentHealth = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Projectile" )
	TSubclassOf<UKRNoise> mImpactNoise;

	UPROPERTY( EditDefaultsOnly, Category = "Projectile" )
	TSubclassOf<UKRNoise> mExplodeNoise;

	UPROPERTY( Transient, ReplicatedUsing=OnRep_Exploded )
	bool mHasExploded = false;

	UPROPERTY( ReplicatedUsing=OnRep_InitialVelocity )
	FVector mInitialVelocity = FVector::ZeroVector;

	/** The length of the path so far, in centimetres. */
	UPROPERTY( SaveGame )
	float mTraveledDistance = 0.f;

	UPROPERTY( SaveGame )
	FTimerHandle mSecondaryTriggerDelayTimer;

	/** Whether the projectile sticks to the actor that it hits. */
	bool mAttachOnImpact = false;

	UPROPERTY( VisibleDefaultsOnly, Category = "Projectile" )
	TObjectPtr<USphereComponent> mCollisionComp;

	UPROPERTY( VisibleDefaultsOnly, Category = "Projectile" )
	TObjectPtr<UKRProjectileMovementComponent> mProjectileMovement;

private:
	UFUNCTION()
	void OnRep_TargetActor();
	UFUNCTION()
	void OnRep_TargetLocation();
	UFUNCTION()
	void OnRep_IsHomingProjectile();
	UFUNCTION()
	void OnRep_MaxHomingAccelerationMagnitude();
	UFUNCTION()
	void OnRep_InitialVelocity();
	UFUNCTION()
	void OnRep_Exploded();
	UFUNCTION()
	void OnRep_IsAtRest();

	/** Lets the projectile fly through the shooter and his weapon. */
	void IgnoreShooter();
	/** Lets another actor move through the projectile, or no longer. The other may be null. */
	void SetIgnoredBy( const AActor* other, bool isIgnored );
	void UpdateFlight();

	/** Returns the factor that the weapon applies to all damage. */
	float GetOwnerDamageMultiplier() const;
	void ProcessDamages( const TArray<TObjectPtr<UKRDamageType>>& damageTypes, const FHitResult& hitResult, float multiplier );
	void SpawnDamageEffects( const TArray<UKRDamageType*>& damageTypes, const FHitResult& hitResult );
	void MakeNoiseAsOwner( TSubclassOf<UKRNoise> noiseClass ) const;

	/** These attach the projectile to what it has hit. The first returns false if the hit names no actor. */
	bool AttachProjectileToImpactActor( const FHitResult& hitResult );
	void AttachToCharacter( const AKRCharacterBase& character, const FHitResult& hitResult );
	void AttachToVehicle( const AKRVehicle& vehicle, const FHitResult& hitResult );

	void SpawnClusterProjectiles();

	/** Whether the projectile has ended its flight. A client that joins later has missed the impact. */
	UPROPERTY( ReplicatedUsing=OnRep_IsAtRest )
	bool mIsAtRest = false;
};
