#pragma once

#include "Curves/CurveFloat.h"
#include "Engine/EngineBaseTypes.h"
#include "Engine/HitResult.h"
#include "Engine/SkeletalMesh.h"
#include "Equipment/KRWeaponState.h"
#include "Resources/KRItemDescriptor.h"
#include "Save/KRSaveInterface.h"
#include "KRAmmoType.generated.h"

class AKRWeapon;
class APawn;
class UAkAudioEvent;
class UAnimInstance;
class UAnimSequence;
class UKRAmmoType;
class UKRDamageType;
class UKRNoise;
class UMaterialInstance;
class UParticleSystem;
struct FCollisionQueryParams;
struct FOverlapResult;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnAmmoFired, AActor*, spawnedActor );

/** Calls UKRAmmoType::AmmoTick. */
USTRUCT()
struct TESSELLARIS_API FAmmoTickFunction : public FTickFunction
{
	GENERATED_BODY()

	void ExecuteTick( float deltaTime, ELevelTick tickType, ENamedThreads::Type currentThread, const FGraphEventRef& completionGraphEvent ) override;
	FString DiagnosticMessage() override;

	UKRAmmoType* Target = nullptr;
};

template<> struct TStructOpsTypeTraits<FAmmoTickFunction> : public TStructOpsTypeTraitsBase2<FAmmoTickFunction>
{
	enum
	{
		WithCopy = false
	};
};

/**
 * Ammunition. The class describes an item, as every descriptor does, and an instance is the magazine of a weapon, which performs each shot.
 *
 * The server creates the magazine with the weapon as its outer, and it replicates as a subobject of the weapon. FireAmmunition runs on every machine,
 * but only the server traces, damages, spawns projectiles and makes noises.
 */
UCLASS( Abstract )
class TESSELLARIS_API UKRAmmoType : public UKRItemDescriptor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	// UObject
	bool IsSupportedForNetworking() const override { return true; }
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	/** Returns the world of the instigator; null without one. */
	UWorld* GetWorld() const override;
	int32 GetFunctionCallspace( UFunction* function, FFrame* stack ) override;
	bool CallRemoteFunction( UFunction* function, void* parameters, FOutParmRec* outParms, FFrame* stack ) override;

	bool ShouldSave_Implementation() const override { return !IsTemplate(); }

	// --- The life of a magazine ---

	/** Ties the magazine to its weapon, and starts its tick. Whoever has no weapon sets force, and the instigator with SetAmmoInstigator. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Ammo" )
	void InitializeAmmoType( AKRWeapon* weapon, bool force );
	/** Called when the weapon has replaced the magazine. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Ammo" )
	void OnAmmoTypeEjected();
	/** Called in each frame, if the class enables mAmmoTickFunction. */
	UFUNCTION( BlueprintNativeEvent, Category = "Ammo" )
	void AmmoTick( float deltaSeconds );

	/** Fires one shot along the firing transform. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Ammo" )
	void FireAmmunition();
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Ammo" )
	void FireSecondary();
	/** These two are called when the weapon enters and leaves EWS_Firing. */
	UFUNCTION( BlueprintNativeEvent, Category = "Ammo" )
	void OnBeginFire();
	UFUNCTION( BlueprintNativeEvent, Category = "Ammo" )
	void OnEndFire();

	// --- The next shot ---

	/** Sets where the shot starts, and its rotation with the dispersion. The scale applies to projectiles. */
	UFUNCTION( BlueprintCallable, Category = "Ammo" )
	void SetFiringTransform( const FTransform& firingTransform ) { mFiringTransform = firingTransform; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	const FTransform& GetFiringTransform() const { return mFiringTransform; }
	/** Sets the direction of the aim, without the dispersion. */
	UFUNCTION( BlueprintCallable, Category = "Ammo" )
	void SetFiringDirection( const FVector& firingDirection ) { mFiringDirection = firingDirection; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	FVector GetFiringDirection() const { return mFiringDirection; }
	/** Sets the target for projectiles, which otherwise search for one. */
	UFUNCTION( BlueprintCallable, Category = "Ammo" )
	virtual void SetAmmoTarget( AActor* target ) { mAmmoTarget = target; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	AActor* GetAmmoTarget() const { return mAmmoTarget; }
	UFUNCTION( BlueprintCallable, Category = "Ammo" )
	void SetAmmoInstigator( APawn* instigator ) { mInstigator = instigator; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	APawn* GetAmmoInstigator() const { return mInstigator; }
	UFUNCTION( BlueprintCallable, Category = "Ammo" )
	void SetAmmoColor( FLinearColor color ) { mAmmoColor = color; }
	UFUNCTION( BlueprintCallable, Category = "Ammo" )
	void SetAmmoScale( float scale ) { mAmmoScale = scale; }

	UFUNCTION( BlueprintPure, Category = "Ammo" )
	AKRWeapon* GetWeapon() const { return mWeapon; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	bool HasBeenInitialized() const { return mHasBeenInitialized; }
	/** Returns whether the instigator is at hand and belongs to this machine. */
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	bool HasAuthority() const;

	// --- The values of the class ---

	UFUNCTION( BlueprintPure, Category = "Ammo" )
	int32 GetMagazineSize() const { return mMagazineSize; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	float GetMaxAmmoEffectiveRange() const { return mMaxAmmoEffectiveRange; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	float GetReloadTimeMultiplier() const { return mReloadTimeMultiplier; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	float GetFireRate() const { return mFireRate; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	bool GetFiringTransformIgnoresDispersion() const { return mFiringTransformIgnoresDispersion; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	float GetDispersionFireRateMultiplier() const { return mDispersionFireRateMultiplier; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	float GetDispersionPerShot() const { return mDispersionPerShot; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	float GetRestingDispersion() const { return mRestingDispersion; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	float GetFiringDispersion() const { return mFiringDispersion; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	float GetDispersionRecoveryTime() const { return mDispersionRecoveryTime; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	float GetWeaponDamageMultiplier() const { return mWeaponDamageMultiplier; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	USkeletalMesh* GetMagazineMesh() const { return mMagazineMesh; }
	/** Gives the asset of the magazine mesh the third-person materials, and returns it. */
	UFUNCTION( BlueprintCallable, Category = "Ammo" )
	USkeletalMesh* GetMagazineMeshWithCustomMaterials() const;
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	TSubclassOf<UAnimInstance> GetMagazineMeshAnimClass() const { return mMagazineMeshAnimClass; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	UAnimSequence* GetBlastrodWeaponIdleAnimationOverride() const { return mBlastrodWeaponIdleAnimationOverride; }
	const TArray<FSkeletalMaterial>& GetMagazineMeshMaterials() const { return mMagazineMeshMaterials; }
	const TArray<TObjectPtr<UMaterialInstance>>& GetMagazineMeshMaterials1p() const { return mMagazineMeshMaterials1p; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	TArray<UKRDamageType*> GetDamageTypesOnImpact() const { return TArray<UKRDamageType*>( mDamageTypesOnImpact ); }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	TSubclassOf<UKRNoise> GetFiringNoise() const { return mFiringNoise; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	const FRuntimeFloatCurve& GetAmmoDamageFalloffCurve() const { return mAmmoDamageFalloff; }
	/** Returns the factor by which the damage is scaled after this many centimetres. */
	float GetDamageFalloffAtDistance( float distance ) const;
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	UParticleSystem* GetMuzzleFlashVFX() const { return mMuzzleFlashVFX; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	FVector GetMuzzleFlashScale() const { return mMuzzleFlashScale; }
	const TArray<TObjectPtr<UAkAudioEvent>>& GetFiringSounds() const { return mFiringSounds; }
	const TArray<TObjectPtr<UAkAudioEvent>>& GetFiringSounds1P() const { return mFiringSounds1P; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	FLinearColor GetAmmoColor() const { return mAmmoColor; }
	UFUNCTION( BlueprintPure, Category = "Ammo" )
	float GetAmmoScale() const { return mAmmoScale; }

	/** Broadcast after a shot. Only projectile ammunition passes an actor. */
	UPROPERTY( BlueprintAssignable, Category = "Ammo" )
	FOnAmmoFired AmmoFiredDelegate;

protected:
	/** Returns the weapon, or else the instigator. Damage is attributed to it, and the remote calls travel with it. */
	AActor* FindHolder() const;
	/** Has the weapon play the effects of a shot on this machine. */
	void PlayWeaponFireEffect();
	/** Shows the effects of each damage type of the impact on this machine. */
	void SpawnHitEffects( const FHitResult& hit ) const;

	/** Traces a shot, which passes through the shooter and his weapon. A shot that hits nothing ends in the air, at the end of the trace. */
	bool TraceShot( const UWorld& world, FHitResult& out_hit, const FVector& start, const FVector& end ) const;
	/** Finds what a shot could hit in a box. */
	void FindActorsInBox( TArray<FOverlapResult>& out_overlaps, const FVector& center, const FQuat& rotation, const FVector& halfExtent ) const;

	/** Returns the damage that a damage type deals with a hit, by the weapon and the distance. */
	float GetHitDamage( const UKRDamageType& damageType, const FHitResult& hit ) const;
	/** Has a damage type deal its damage on behalf of the shooter. Server only. */
	void DealDamageOf( UKRDamageType& damageType, const FHitResult& hit, float amount ) const;
	/** Does this for each damage type of the impact. Does nothing on a client. */
	void DealHitDamage( const FHitResult& hit ) const;

	UPROPERTY( Replicated )
	TObjectPtr<AKRWeapon> mWeapon;

	/** The pawn that fires. */
	UPROPERTY( Replicated )
	TObjectPtr<APawn> mInstigator;

	UPROPERTY( Replicated )
	FTransform mFiringTransform;

	UPROPERTY( Replicated )
	FVector mFiringDirection = FVector::ZeroVector;

	/** The number of items in a full magazine. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo" )
	int32 mMagazineSize = 0;

	/** The length of a trace in centimetres. The damage falls off over this distance. */
	UPROPERTY( EditDefaultsOnly, SaveGame, Category = "Ammo" )
	float mMaxAmmoEffectiveRange = 5000.f;

	UPROPERTY( EditDefaultsOnly, Category = "Ammo" )
	float mReloadTimeMultiplier = 1.f;

	/** The seconds between two shots of automatic fire. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo" )
	float mFireRate = 1.f;

	/** Whether shots follow the view exactly. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo" )
	bool mFiringTransformIgnoresDispersion = false;

	/** The time between two shots is divided by this at full dispersion. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Dispersion" )
	float mDispersionFireRateMultiplier = 1.f;

	/** The dispersion is the half angle of the cone of shots, in degrees. Each shot moves it from the resting towards the firing value. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Dispersion" )
	float mDispersionPerShot = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Dispersion" )
	float mRestingDispersion = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Dispersion" )
	float mFiringDispersion = 0.f;

	/** The seconds in which the dispersion recovers from the firing to the resting value. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Dispersion" )
	float mDispersionRecoveryTime = 1.f;

	UPROPERTY( Replicated )
	bool mHasBeenInitialized = false;

	UPROPERTY( Replicated )
	TObjectPtr<AActor> mAmmoTarget;

	UPROPERTY( Replicated )
	float mWeaponDamageMultiplier = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Magazine" )
	TObjectPtr<USkeletalMesh> mMagazineMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Magazine" )
	TSubclassOf<UAnimInstance> mMagazineMeshAnimClass;

	/** Replaces the idle animation of a weapon that asks for it. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Magazine" )
	TObjectPtr<UAnimSequence> mBlastrodWeaponIdleAnimationOverride;

	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Magazine" )
	TArray<FSkeletalMaterial> mMagazineMeshMaterials;

	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Magazine" )
	TArray<TObjectPtr<UMaterialInstance>> mMagazineMeshMaterials1p;

	UPROPERTY( EditDefaultsOnly, Instanced, Category = "Ammo|Damage" )
	TArray<TObjectPtr<UKRDamageType>> mDamageTypesOnImpact;

	/** Made where the shot starts. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo" )
	TSubclassOf<UKRNoise> mFiringNoise;

	/** The factor for the damage, over the distance as a fraction of the effective range. Without keys, the distance does not matter. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Damage" )
	FRuntimeFloatCurve mAmmoDamageFalloff;

	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Effects" )
	TObjectPtr<UParticleSystem> mMuzzleFlashVFX;

	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Effects" )
	FVector mMuzzleFlashScale = FVector::OneVector;

	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Effects" )
	TArray<TObjectPtr<UAkAudioEvent>> mFiringSounds;

	/** Replace mFiringSounds for the player who fires, unless they are empty. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Effects" )
	TArray<TObjectPtr<UAkAudioEvent>> mFiringSounds1P;

	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Effects" )
	FLinearColor mAmmoColor = FLinearColor::White;

	/** The scale of the projectiles. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo|Effects" )
	float mAmmoScale = 1.f;

	/** Never ticks, unless the class enables it. */
	UPROPERTY( EditDefaultsOnly, Category = "Ammo" )
	FAmmoTickFunction mAmmoTickFunction;

private:
	UFUNCTION()
	void OnWeaponStateChanged( EWeaponState oldState, EWeaponState newState );
	void RegisterTickFunction( bool shouldRegister );
	FCollisionQueryParams MakeShotQuery() const;
};
