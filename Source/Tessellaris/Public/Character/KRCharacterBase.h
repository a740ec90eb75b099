#pragma once

#include "Buildables/KRClearanceInterface.h"
#include "Character/KRFootstepEffect.h"
#include "Character/KRHitFeedbackType.h"
#include "DamageTypes/KRDamageModifier.h"
#include "Engine/TimerHandle.h"
#include "GameFramework/Character.h"
#include "Save/KRSaveInterface.h"
#include "KRCharacterBase.generated.h"

class UAkAudioEvent;
class UAkComponent;
class UCurveFloat;
class UKRCharacterAnimInstance;
class UKRDotReceiverComponent;
class UKRHealthComponent;
class UKRNoise;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnRagdollStateChanged, bool, isRagdolled );

/**
 * The base class of player characters and creatures. It takes damage, dies, goes limp and makes footsteps.
 *
 * The server decides damage, death and the ragdoll state. The reactions to them run on every machine.
 */
UCLASS( Abstract, config = Game )
class TESSELLARIS_API AKRCharacterBase : public ACharacter, public IKRSaveInterface, public IKRClearanceInterface
{
	GENERATED_BODY()

public:
	AKRCharacterBase( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaTime ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	/** Keeps the field of view that the caller has filled in. */
	void CalcCamera( float deltaTime, FMinimalViewInfo& out_result ) override;
	/** Launches only a character with the game's movement component, and not while it flies. */
	void LaunchCharacter( FVector launchVelocity, bool xyOverride, bool zOverride ) override;

	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override;
	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return true; }
	void GetClearanceData_Implementation( TArray<FKRClearanceData>& out_data ) const override { out_data.Append( mClearanceData ); }

	/** Returns the mesh of the whole body, as others see it. This is the mesh that goes limp. */
	UFUNCTION( BlueprintPure, Category = "Mesh" )
	virtual USkeletalMeshComponent* GetMesh3P() const { return GetMesh(); }
	/** Returns the mesh that is shown on this machine. */
	UFUNCTION( BlueprintPure, Category = "Mesh" )
	virtual USkeletalMeshComponent* GetMainMesh() const { return GetMesh(); }

	// --- Possession ---

	void PossessedBy( AController* newController ) override;
	void UnPossessed() override;

	/** Returns whether a controller possesses the character. Unlike the controller itself, this is known on every machine. */
	UFUNCTION( BlueprintPure, Category = "Controller" )
	bool IsPossessed() const { return mIsPossessed; }
	/** Sets whether a controller on this machine possesses the character, and announces a change. */
	void SetLocallyPossessed( bool isLocallyPossessed );

	// --- Damage and death, in KRCharacterBase_Damage.cpp ---

	/** Filters and scales the damage, and hands it to the health component. Returns the amount before that component's listeners and modifiers. */
	float TakeDamage( float damage, const FDamageEvent& damageEvent, AController* eventInstigator, AActor* damageCauser ) override;
	void ApplyDamageMomentum( float damageTaken, const FDamageEvent& damageEvent, APawn* pawnInstigator, AActor* damageCauser ) override;
	/** Deals fall damage, unless the component that was landed on has the tag "SoftLanding". */
	void Landed( const FHitResult& hit ) override;

	UFUNCTION( BlueprintPure, Category = "Health" )
	UKRHealthComponent* GetHealthComponent() const { return mHealthComponent; }
	UFUNCTION( BlueprintPure, Category = "Health" )
	bool IsAliveAndWell() const;

	UFUNCTION( BlueprintPure, Category = "Damage" )
	UAkAudioEvent* GetDeathSound() const { return mDeathSound; }
	UFUNCTION( BlueprintPure, Category = "Damage" )
	UAkAudioEvent* GetTakeDamageSound() const { return mTakeDamageSound; }
	UFUNCTION( BlueprintPure, Category = "Damage" )
	UParticleSystem* GetTakeDamageParticle() const { return mTakeDamageParticle; }
	UFUNCTION( BlueprintPure, Category = "Damage" )
	TSubclassOf<UKRDamageType> GetFallDamageDamageType() const { return mFallDamageDamageType; }

	/** Sets a curve that is used instead of mFallDamageCurve; null clears it. */
	UFUNCTION( BlueprintCallable, Category = "Damage" )
	void SetFallDamageOverride( UCurveFloat* fallDamageCurveOverride ) { mFallDamageCurveOverride = fallDamageCurveOverride; }
	/** Returns the damage of a landing at this vertical speed, rounded towards zero; 0 without a curve. */
	UFUNCTION( BlueprintNativeEvent, Category = "Damage" )
	int32 CalculateFallDamage( float zSpeed ) const;

	/** Destroys the dead body, unless it is still fresh and in front of a player. In that case the check is repeated later. */
	void CheckIfShouldDestroy();

	// --- Ragdoll, in KRCharacterBase_Ragdoll.cpp ---

	/** Makes the character go limp or get up. Asking a ragdoll to go limp restarts its wait for getting up. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Ragdoll" )
	void RagdollCharacter( bool newRagdoll );
	UFUNCTION( BlueprintPure, Category = "Ragdoll" )
	bool IsRagdolled() const { return mIsRagdolled; }

	/** Broadcast on every machine when the ragdoll state has been applied. */
	UPROPERTY( BlueprintAssignable, Category = "Ragdoll" )
	FOnRagdollStateChanged mOnRagdollStateChanged;

	// --- Footsteps, in KRCharacterBase_Footsteps.cpp. Animation notifies drive them ---

	/** Plays the effects of a step with one foot. The server also makes the noise that creatures hear, unless playSound is false. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Footstep" )
	void PlayFootstepEffect( int32 footDown, bool playSound );
	/** Plays the sound and makes the noise of a landing, once after each fall. */
	virtual void PlayLandEffects();

	/** Traces for the ground through volumes, and returns whether there is any. The water depth is -1 on dry ground. */
	UFUNCTION( BlueprintCallable, Category = "Footstep" )
	bool TraceForGround( FVector traceStart, FVector traceEnd, FHitResult& out_hitResult, float& out_waterDepth );

protected:
	/** These two are called when mIsLocallyPossessed has changed. */
	virtual void Native_OnLocallyPossessedChanged( bool isLocallyPossessed ) {}
	UFUNCTION( BlueprintImplementableEvent, Category = "Controller" )
	void OnLocallyPossessedChanged( bool isLocallyPossessed );
	UFUNCTION()
	virtual void OnRep_IsPossessed();

	// --- KRCharacterBase_Damage.cpp: reactions to the health component's broadcasts, on every machine ---

	UFUNCTION()
	virtual void Died( AActor* thisActor );
	UFUNCTION()
	virtual void OnTakeDamage( AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser );
	UFUNCTION()
	virtual void OnTakePointDamage( AActor* damagedActor, float damage, AController* instigatedBy, FVector hitLocation, UPrimitiveComponent* hitComponent,
		FName boneName, FVector shotFromDirection, const UDamageType* damageType, AActor* damageCauser );
	UFUNCTION()
	virtual void OnTakeRadialDamage( AActor* damagedActor, float damage, const UDamageType* damageType, FVector hitLocation, const FHitResult& hitInfo,
		AController* instigatedBy, AActor* damageCauser );

	/** Adjusts damage on the server. As the health component's first listener, it has the last word. */
	UFUNCTION()
	virtual float AdjustDamage( AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser );

	/** Starts the timer for CheckIfShouldDestroy. */
	void SetupDestroyTimer();
	void CheckFallDamage( float zSpeed );

	// --- Events for content ---

	UFUNCTION( BlueprintImplementableEvent, Category = "Damage" )
	void NotifyOnTakeDamage( AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser );
	UFUNCTION( BlueprintImplementableEvent, Category = "Damage" )
	void NotifyOnTakePointDamage( AActor* damagedActor, float damage, AController* instigatedBy, FVector hitLocation, UPrimitiveComponent* hitComponent,
		FName boneName, FVector shotFromDirection, const UDamageType* damageType, AActor* damageCauser );
	UFUNCTION( BlueprintImplementableEvent, Category = "Damage" )
	void NotifyOnTakeRadialDamage( AActor* damagedActor, float damage, AController* instigatedBy, const UDamageType* damageType, AActor* damageCauser );
	UFUNCTION( BlueprintImplementableEvent, Category = "Damage" )
	void NotifyOnWeakspotHit( FVector hitLocation );
	UFUNCTION( BlueprintImplementableEvent, Category = "Damage" )
	void NotifyOnArmorHit( FVector hitLocation );
	UFUNCTION( BlueprintImplementableEvent, Category = "Damage" )
	void NotifyOnNormalHit( FVector hitLocation );
	UFUNCTION( BlueprintImplementableEvent, Category = "Damage" )
	void ReceiveDied();
	/** Returns the damage that the character takes instead, in whole points. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Damage" )
	int32 ReceivedAdjustDamage( float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser );

	// --- Ragdoll, in KRCharacterBase_Ragdoll.cpp ---

	/** Applies mIsRagdolled to the mesh, the capsule and the movement. */
	virtual void DoRagdoll_Internal();
	/** Samples the ragdoll on the server, and pulls it towards that sample on a client. The capsule follows on both. */
	virtual void SyncRagdoll();
	void UpdateRagdollSyncData();
	void TryGetUpFromRagdoll();
	/** Returns the actor's location or, if another pawn is in the way there, a place beside that pawn. */
	FVector FindSafePlaceToGetUp() const;
	UFUNCTION()
	void OnRep_IsRagdolled();

	// --- Footsteps, in KRCharacterBase_Footsteps.cpp ---

	/** Returns the effect for the surface that was hit, or the default effect. */
	virtual const FFootstepEffect& GetFootstepEffect( const FHitResult& hitResult ) const;
	static const FFootstepEffect& FindFootstepEffect(
		const FHitResult& hitResult, const TArray<FFootstepEffectSurface>& effects, const FFootstepEffect& defaultEffect );
	/** Returns the sound of a foot, or null. */
	virtual UAkAudioEvent* GetFootstepEvent( int32 footDown ) const;
	/** Finds the effect for the deepest water that the depth exceeds, in a list by ascending depth. Returns false if the water is too shallow for all. */
	UFUNCTION( BlueprintCallable, Category = "Footstep" )
	bool GetWaterFootstepEffect( const TArray<FFootstepEffectWater>& waterEffects, float waterDepth, FFootstepEffect& out_effect ) const;
	void PlayFootstepAudio( int32 footDown, const FHitResult& hitResult, float waterDepth );
	UFUNCTION( BlueprintCallable, Category = "Footstep" )
	void PlayFootstepParticle( const FHitResult& hitResult, const FFootstepEffect& effect, const FRotator& rotation );
	void PlaceFootstepDecal( const FHitResult& hitResult, const FFootstepEffect& effect, const FRotator& rotation, int32 footDown );

	UPROPERTY( VisibleAnywhere, SaveGame, Replicated, Category = "Health" )
	TObjectPtr<UKRHealthComponent> mHealthComponent;

	UPROPERTY( VisibleAnywhere, Category = "Health" )
	TObjectPtr<UKRDotReceiverComponent> mDOTReceiverComponent;

	// --- Settings for damage and death ---

	/** The fall damage by the vertical speed of the landing. */
	UPROPERTY( EditDefaultsOnly, Category = "Damage" )
	TObjectPtr<UCurveFloat> mFallDamageCurve;

	/** Without a damage type, falls do not hurt. */
	UPROPERTY( EditDefaultsOnly, Category = "Damage" )
	TSubclassOf<UKRDamageType> mFallDamageDamageType;

	/** Multiplies the damage that a vehicle causes. */
	UPROPERTY( EditDefaultsOnly, Category = "Damage" )
	float mVehicleDamageMultiplier = 1.f;

	/** Multiplies the damage to which no bone modifier applies. */
	UPROPERTY( EditDefaultsOnly, Category = "Damage" )
	float mNormalDamageMultiplier = 1.f;

	/** Damage of exactly these classes is ignored. A null entry stands for damage without a type. */
	UPROPERTY( EditDefaultsOnly, Category = "Damage" )
	TArray<TSubclassOf<UDamageType>> mIgnoredDamageTypes;

	/** All entries that match a hit apply in order, and the last of them decides between weak spot and armour. */
	UPROPERTY( EditDefaultsOnly, Category = "Damage" )
	TArray<FBoneDamageModifier> mBoneDamageModifiers;

	/** Whether damage pushes the character. */
	UPROPERTY( EditDefaultsOnly, Category = "Damage" )
	bool mApplyDamageMomentum = false;

	/** The seconds after which a dead body is removed even while a player looks at it. */
	UPROPERTY( EditDefaultsOnly, Category = "Damage" )
	float mMaxDeathStayTime = 60.f;

	/** The seconds between two checks whether a dead body can be removed. */
	UPROPERTY( EditDefaultsOnly, Category = "Damage" )
	float mDeathRemoveCheckTime = 5.f;

	/** Played for a hit that the character survives. */
	UPROPERTY( EditDefaultsOnly, Category = "Damage" )
	TObjectPtr<UAkAudioEvent> mTakeDamageSound;

	UPROPERTY( EditDefaultsOnly, Category = "Damage" )
	TObjectPtr<UAkAudioEvent> mDeathSound;

	UPROPERTY( EditDefaultsOnly, Category = "Damage" )
	TObjectPtr<UParticleSystem> mTakeDamageParticle;

	/** If this is empty, BeginPlay adds a box around the mesh. */
	UPROPERTY( EditDefaultsOnly, Category = "Clearance" )
	TArray<FKRClearanceData> mClearanceData;

	// --- Settings for the ragdoll ---

	/** The seconds for which a ragdoll must lie still before it gets up. */
	UPROPERTY( EditDefaultsOnly, Category = "Ragdoll" )
	float mTimeToGetUpFromRagdoll = 3.f;

	/** A ragdoll lies still while it moves less than this distance from one tick to the next. */
	UPROPERTY( EditDefaultsOnly, Category = "Ragdoll" )
	float mMaxDistanceMovedToGetUp = 9.f;

	/** The bone whose location is replicated. */
	UPROPERTY( EditDefaultsOnly, Category = "Ragdoll" )
	FName mRagdollMeshLocBoneName = TEXT( "Pelvis" );

	/** The bone whose velocities are replicated. */
	UPROPERTY( EditDefaultsOnly, Category = "Ragdoll" )
	FName mRagdollMeshPhysicsBoneName = TEXT( "Pelvis" );

	/** Only content reads this. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Ragdoll" )
	float mMinVehiclePushVelocityForRagdoll = 400.f;

	// --- Settings for footsteps. The arrays of names, sounds and sizes have an entry for each foot ---

	/** The sockets of the feet on the main mesh. */
	UPROPERTY( EditDefaultsOnly, Category = "Footstep" )
	TArray<FName> mFeetNames;

	UPROPERTY( EditDefaultsOnly, Category = "Footstep" )
	FFootstepEffect mDefaultFootstepEffect;

	UPROPERTY( EditDefaultsOnly, Category = "Footstep" )
	TArray<FFootstepEffectSurface> mFootstepEffect;

	/** A foot without a sound makes no noise either. */
	UPROPERTY( EditDefaultsOnly, Category = "Footstep" )
	TArray<TObjectPtr<UAkAudioEvent>> mFootstepAudioEvents;

	UPROPERTY( EditDefaultsOnly, Category = "Footstep" )
	float mMaxFootstepParticleSpawnDistance = 2500.f;

	UPROPERTY( EditDefaultsOnly, Category = "Footstep" )
	float mMaxFootstepDecalSpawnDistance = 1250.f;

	/** A negative size mirrors the decal. */
	UPROPERTY( EditDefaultsOnly, Category = "Footstep" )
	TArray<FVector> mFootstepDecalSize;

	/** In seconds. */
	UPROPERTY( EditDefaultsOnly, Category = "Footstep" )
	float mFootstepDecalLifetime = 10.f;

	UPROPERTY( EditDefaultsOnly, Category = "Footstep" )
	TSubclassOf<UKRNoise> mFootstepWalkingNoiseClass;

	UPROPERTY( EditDefaultsOnly, Category = "Footstep" )
	TSubclassOf<UKRNoise> mFootstepSprintingNoiseClass;

	/** Without a landing noise, steps make no noise either. */
	UPROPERTY( EditDefaultsOnly, Category = "Footstep" )
	TSubclassOf<UKRNoise> mFootstepLandingNoiseClass;

	/** Without a landing sound, a landing makes no noise either. */
	UPROPERTY( EditDefaultsOnly, Category = "Footstep" )
	TObjectPtr<UAkAudioEvent> mLandEvent;

	// --- State ---

	UPROPERTY( Transient )
	TObjectPtr<UCurveFloat> mFallDamageCurveOverride;

	UPROPERTY( ReplicatedUsing = OnRep_IsRagdolled )
	bool mIsRagdolled = false;

	/** The server's latest sample of the ragdoll. The angular velocity is in degrees per second. */
	UPROPERTY( Replicated )
	FVector mRagdollMeshLoc = FVector::ZeroVector;

	UPROPERTY( Replicated )
	FVector mRagdollMeshVelocity = FVector::ZeroVector;

	UPROPERTY( Replicated )
	FVector mRagdollMeshAngularVelocity = FVector::ZeroVector;

	UPROPERTY( ReplicatedUsing = OnRep_IsPossessed )
	bool mIsPossessed = false;

	/** Only player characters use this. */
	UPROPERTY( Replicated )
	bool mIsInGas = false;

	bool mIsLocallyPossessed = false;
	bool mKeepBodyAfterDeath = false; // While this is set, death does not start the removal of the body.
	float mDeathTime = 0.f;
	FTimerHandle mDestroyTimerHandle;

	FTimerHandle mGetUpTimerHandle;
	FVector mGetUpTimerLocation = FVector::ZeroVector; // Where the ragdoll lay when the timer started.
	FTransform mMeshRelativeTransform; // Where the body's mesh sits in the capsule while the character stands.
	/** The squared distance between the last two samples: in the world, or relative to what the ragdoll lies on if that is less. */
	float mRagdollMovedDistanceSq = 0.f;
	TWeakObjectPtr<const UPrimitiveComponent> mRagdollBase; // What the ragdoll lies on.
	FTransform mRagdollBaseTransform; // Where the base was at the last sample.

	FVector mLastFallingVelocity = FVector::ZeroVector;
	bool mPendingLandEffects = false; // The character has fallen since it last played the effects of a landing.

private:
	friend class AKRWheeledVehicle; // It knocks characters over, and hurts its driver when it lands.

	void AddDefaultClearance();

	float ApplyBoneModifiers( float damage, const UClass* damageTypeClass, const FHitResult& hit ) const;
	EHitFeedbackType ClassifyHit( const UClass* damageTypeClass, FName boneName ) const;
	/** Tells the content of this character, and the player who has hit it, what kind of hit it was. */
	void GiveHitFeedback( EHitFeedbackType type, const FVector& hitLocation, AController* instigatedBy, AActor* damageCauser );
	UKRCharacterAnimInstance* GetCharacterAnimInstance() const;
	bool IsInFrontOfAnyPlayer() const;

	void StartRagdoll( USkeletalMeshComponent& mesh );
	void EndRagdoll( USkeletalMeshComponent& mesh );
	void ApplyRagdollCollision( USkeletalMeshComponent& mesh );
	void UpdateGetUpTimer();
	/** Moves a client's ragdoll towards the server's sample. Returns false if the sampled bone has no body. */
	bool BlendRagdollTowardsSample( USkeletalMeshComponent& mesh );

	void MakeFootstepNoise( const FVector& location, bool isSprinting );
	/** Spawns a sound for the ground that was hit, without posting it yet. Returns null if no local player is within earshot. */
	UAkComponent* SpawnGroundSound( UAkAudioEvent& sound, const FVector& location, const FHitResult& groundHit, float waterDepth );

	bool mImplementsReceivedAdjustDamage = false;
};
