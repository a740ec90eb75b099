#pragma once

#include "AI/KRNoise.h"
#include "Character/KRCharacterBase.h"
#include "Creature/KRCreatureState.h"
#include "Math/Interval.h"
#include "KRCreature.generated.h"

class AKRCreature;
class AKRCreatureController;
class AKRCreatureSpawner;
class AKRItemPickup;
class AKRPlayerController;
class AKRSplinePath;
class ANavigationData;
class UAISenseConfig_Hearing;
class UAISenseConfig_Sight;
class UBehaviorTree;
class UBillboardComponent;
class UKRAction;
class UKRCreatureFamily;
class UKRCreatureInterruptTest;
class UKRCreatureMovementComponent;
class UKRDamageTypeAccumulator;
class UKRItemDescriptor;
class UKRStimulusAccumulator;
class UMaterialBillboardComponent;
class UMaterialInstance;
class UParticleSystemComponent;
struct FNavAgentProperties;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnCreatureStunnedChanged, bool, isStunned );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnCreaturePersistenceChanged, AKRCreature*, creature, bool, isPersistent );

/** Whether a creature is switched on. It is unknown until the creature begins play. */
UENUM( BlueprintType )
enum class EEnabled : uint8
{
	E_Enabled,
	E_Disabled,
	E_Unknown,
};

UENUM( BlueprintType )
enum class EMoveSpeed : uint8
{
	MS_Undefined,
	MS_Walk,
	MS_Run,
	MS_Sprint,
};

/** An action that a creature can do in some of its states. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FCreatureAction
{
	GENERATED_BODY()

	/** The states in which the action is available, as bits of ECreatureState. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Action", meta = ( Bitmask, BitmaskEnum = "/Script/Tessellaris.ECreatureState" ) )
	uint8 RequiredStates = 0;

	/** Whether the action is in its cooldown when it becomes available. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Action" )
	bool StartsWithCooldown = false;

	/** The name of the action, for lists in an editor. It is set automatically. */
	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "Action" )
	FString ActionName;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Instanced, Category = "Action" )
	TObjectPtr<UKRAction> Action;
};

/** An action that interrupts a creature's behavior tree when all of its tests are true. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FCreatureActionInterrupt
{
	GENERATED_BODY()

	/** The states that can be interrupted, as bits of ECreatureState. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Action", meta = ( Bitmask, BitmaskEnum = "/Script/Tessellaris.ECreatureState" ) )
	uint8 StateInterrupt = 0;

	/** The name of the action, for lists in an editor. It is set automatically. */
	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "Action" )
	FString ActionName = TEXT( "ActionName" );

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Instanced, Category = "Action" )
	TArray<TObjectPtr<UKRCreatureInterruptTest>> Interrupts;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Instanced, Category = "Action" )
	TObjectPtr<UKRAction> Action;
};

/** A behavior tree that replaces the creature's own one in some of its states. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FCreatureBehaviorOverride
{
	GENERATED_BODY()

	/** Bits of ECreatureState. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Behavior", meta = ( Bitmask, BitmaskEnum = "/Script/Tessellaris.ECreatureState" ) )
	uint8 OverriddenStates = 0;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Behavior" )
	TObjectPtr<UBehaviorTree> BehaviorTree;
};

USTRUCT( BlueprintType )
struct TESSELLARIS_API FMoveSpeedPair
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Movement" )
	EMoveSpeed MoveSpeedType = EMoveSpeed::MS_Undefined;

	/** In units per second. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Movement" )
	float Speed = 0.f;
};

/** The senses of a creature. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRCreaturePerceptionSettings
{
	GENERATED_BODY()

	/** Null for a blind creature. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Instanced, Category = "Perception" )
	TObjectPtr<UAISenseConfig_Sight> SightConfig;

	/** Null for a deaf creature. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Instanced, Category = "Perception" )
	TObjectPtr<UAISenseConfig_Hearing> HearingConfig;

	/** A target within this distance is noticed as soon as it is in sight. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Perception" )
	float ImmediateVisibilityRadius = 500.f;
};

/**
 * An animal of the world. It holds all settings of its kind and its actions; its controller, AKRCreatureController, decides what it does.
 *
 * The server runs creatures. It saves them while they live.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRCreature : public AKRCharacterBase
{
	GENERATED_BODY()

public:
	AKRCreature( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	// AActor and APawn
	void PostLoad() override;
	void OnConstruction( const FTransform& transform ) override;
	void PreInitializeComponents() override;
	void PostInitializeComponents() override;
	void BeginPlay() override;
	void Tick( float deltaTime ) override;
	void BeginDestroy() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void PossessedBy( AController* newController ) override;
	void UnPossessed() override;
	/** Returns where the eyes are and where the body is facing, whatever the controller looks at. */
	void GetActorEyesViewPoint( FVector& out_location, FRotator& out_rotation ) const override;
	FVector GetPawnViewLocation() const override;

	// IKRSaveInterface
	/** Tells the controller the saved path and spawner, which the creature got after its possession. */
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool ShouldSave_Implementation() const override;

	// --- Being switched on and off ---

	/**
	 * Switches the creature on or off: its ticks, its visibility, the navigation mesh around it and its controller. Does nothing to a dead creature.
	 * Server only; clients follow.
	 */
	void SetEnabled( EEnabled state );
	UFUNCTION( BlueprintPure, Category = "Creature" )
	bool GetIsEnabled() const { return mIsEnabled == EEnabled::E_Enabled; }
	/** Returns whether the creature was switched off. Before it begins play, it is neither on nor off. */
	bool IsSwitchedOff() const { return mIsEnabled == EEnabled::E_Disabled; }

	/** Sets whether the creature is only switched off, and never destroyed, when no player is near. */
	UFUNCTION( BlueprintCallable, Category = "Creature" )
	void SetIsPersistent( bool persistent );
	UFUNCTION( BlueprintPure, Category = "Creature" )
	bool IsPersistent() const { return mIsPersistent; }
	/** Returns whether the creature may vanish now. */
	UFUNCTION( BlueprintPure, Category = "Creature" )
	bool IsReadyToDespawn() const;

	UPROPERTY( BlueprintAssignable, Category = "Creature" )
	FOnCreaturePersistenceChanged mOnCreaturePersistenceChanged;

	// --- Stun ---

	/** Stuns the creature for a time in seconds. A stun that is running can only become longer. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Stun" )
	void BeginStun( float stunDuration );
	/** Ends the stun. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Stun" )
	void EndStun();
	UFUNCTION( BlueprintPure, Category = "Stun" )
	bool IsStunned() const { return mIsStunned; }
	UFUNCTION( BlueprintPure, Category = "Stun" )
	bool CanBeStunned() const { return mCanBeStunned && IsAliveAndWell(); }
	UFUNCTION( BlueprintPure, Category = "Stun" )
	bool CanBeStunnedByDamage() const { return mCanBeStunnedByDamage && CanBeStunned(); }

	/** Broadcast on every machine. */
	UPROPERTY( BlueprintAssignable, Category = "Stun" )
	FOnCreatureStunnedChanged mOnCreatureStunnedChanged;

	// --- Behavior and actions, in KRCreature_Actions.cpp ---

	UFUNCTION( BlueprintPure, Category = "Behavior" )
	AKRCreatureController* GetCreatureController() const { return mCreatureController; }
	/** Returns the state of the controller. Unlike the controller, this is known on every machine. */
	UFUNCTION( BlueprintPure, Category = "Behavior" )
	ECreatureState GetCurrentBehaviorState() const { return mCurrentBehaviorState; }
	UFUNCTION( BlueprintPure, Category = "Behavior" )
	UBehaviorTree* GetBehaviorTreeAsset() const { return mBehaviorTree; }
	/** Returns the tree of the first override for the state, which may be null; null if there is none. */
	UFUNCTION( BlueprintPure, Category = "Behavior" )
	UBehaviorTree* GetOverrideBehaviorTreeForState( ECreatureState state ) const;
	UFUNCTION( BlueprintPure, Category = "Behavior" )
	bool HasOverriddenBehaviorState( ECreatureState state ) const;
	/** Returns whether creatures of this kind can enter the state. */
	UFUNCTION( BlueprintPure, Category = "Behavior" )
	bool IsCreatureStateEnabled( ECreatureState state ) const { return ( mDisabledBehaviorStates & static_cast<uint8>( state ) ) == 0; }

	UFUNCTION( BlueprintPure, Category = "Action" )
	const TArray<FCreatureAction>& GetCreatureActionsSetup() const { return mCreatureActionsSetup; }
	UFUNCTION( BlueprintPure, Category = "Action" )
	const TArray<FCreatureActionInterrupt>& GetCreatureActionInterrupts() const { return mCreatureActionInterrupts; }
	/** Returns the actions for a state, in the order of the settings. Entries without an action give null. */
	UFUNCTION( BlueprintPure, Category = "Action" )
	TArray<UKRAction*> GetAvailableActionsForState( ECreatureState state ) const;
	UFUNCTION( BlueprintPure, Category = "Action" )
	TArray<UKRAction*> GetAllCreatureActions() const;

	// --- Movement ---

	UFUNCTION( BlueprintPure, Category = "Movement" )
	UKRCreatureMovementComponent* GetCreatureCharacterMovement() const;
	/**
	 * Sets the walking speed. The speeds of the class are searched in order for the nearest one up to the given type; the first one counts whatever its
	 * type is.
	 */
	UFUNCTION( BlueprintCallable, Category = "Movement" )
	void SetMoveSpeed( EMoveSpeed newMoveSpeedType );
	/** Sets whether an action decides how fast the creature turns. Otherwise, that depends on the creature's state. */
	void SetIsRotationRateHeld( bool isHeld ) { mIsRotationRateHeld = isHeld; }
	UFUNCTION( BlueprintPure, Category = "Movement" )
	AKRSplinePath* GetSplinePath() const { return mSpline; }
	UFUNCTION( BlueprintCallable, Category = "Movement" )
	void SetSplinePath( AKRSplinePath* spline ) { mSpline = spline; }
	/** Returns a random time in seconds that the creature waits between two walks. */
	UFUNCTION( BlueprintPure, Category = "Movement" )
	float GetRandomRoamingWaitTime() const;
	const FFloatInterval& GetRoamingDistance() const { return mRoamingDistance; }

	UFUNCTION( BlueprintPure, Category = "Navigation" )
	FName GetNavAgentName() const { return mNavAgentName; }
	/** Returns the navigation mesh for creatures of this kind, or null. */
	UFUNCTION( BlueprintPure, Category = "Navigation" )
	ANavigationData* GetCreatureNavData() const;
	/** Finds the properties of the creature's navigation agent. Also works on a class default object, which has to be told the world. */
	bool GetAdjustedNavAgentProps( FNavAgentProperties& out_navAgentProperties, UWorld* world ) const;
	UFUNCTION( BlueprintPure, Category = "Navigation" )
	float GetNavigationGenerationRadius() const { return mNavigationGenerationRadius; }
	UFUNCTION( BlueprintPure, Category = "Navigation" )
	float GetNavigationRemovalRadius() const { return mNavigationRemovalRadius; }

	// --- Settings of the kind ---

	UFUNCTION( BlueprintPure, Category = "Creature" )
	bool IsPassiveCreature() const { return mIsPassiveCreature; }
	UFUNCTION( BlueprintPure, Category = "Creature" )
	bool GetIsArachnid() const { return mIsArachnid; }
	UFUNCTION( BlueprintPure, Category = "Creature" )
	TSubclassOf<UKRCreatureFamily> GetCreatureFamily() const { return mCreatureFamily; }
	UFUNCTION( BlueprintPure, Category = "Creature" )
	AKRCreatureSpawner* GetSpawner() const { return mOwningSpawner; }
	void SetSpawner( AKRCreatureSpawner* spawner );
	UFUNCTION( BlueprintPure, Category = "Creature" )
	float GetSpawnDistance() const { return mSpawnDistance; }
	UFUNCTION( BlueprintPure, Category = "Creature" )
	float GetDespawnDistance() const { return mDespawnDistance; }
	UFUNCTION( BlueprintPure, Category = "Creature" )
	float GetDayTimePctAsNight() const { return mDayTimePctCountAsNight; }
	UFUNCTION( BlueprintPure, Category = "Creature" )
	float GetPassiveHealthRegenAmount() const { return mPassiveHealthRegen; }
	UFUNCTION( BlueprintPure, Category = "Creature" )
	TArray<TSubclassOf<UKRItemDescriptor>> GetCreatureFood() const { return mCreatureFood; }
	UFUNCTION( BlueprintPure, Category = "Creature" )
	int32 GetAmountToEatWhenTamed() const { return mAmountToEatWhenTamed; }
	UFUNCTION( BlueprintPure, Category = "Arachnophobia" )
	TArray<UMaterialInstance*> GetArachnophobiaModeMaterials() const;

	const FKRCreaturePerceptionSettings& GetPerceptionSettings() const { return mPerceptionSettings; }
	const TArray<FNoiseToInvestigate>& GetNoiseTypesToInvestigate() const { return mNoiseTypesToInvestigate; }
	UFUNCTION( BlueprintPure, Category = "Aggro" )
	UCurveFloat* GetVisibilityGainCurve() const { return mVisibilityGainRateCurve; }
	UFUNCTION( BlueprintPure, Category = "Aggro" )
	UCurveFloat* GetAggroGainRateCurve() const { return mAggroGainRateCurve; }
	UFUNCTION( BlueprintPure, Category = "Aggro" )
	float GetAggroGainRate() const { return mAggroGainRate; }
	UFUNCTION( BlueprintPure, Category = "Aggro" )
	float GetAggroReductionRate() const { return mAggroReductionRate; }
	UFUNCTION( BlueprintPure, Category = "Aggro" )
	float GetMaximumAggroLevel() const { return mMaximumAggroLevel; }
	UFUNCTION( BlueprintPure, Category = "Aggro" )
	float GetAggroFightThreshold() const { return mAggroFightThreshold; }

	UFUNCTION( BlueprintPure, Category = "Stress" )
	float GetFleeStressThreshold() const { return mFleeStressThreshold; }
	UFUNCTION( BlueprintPure, Category = "Stress" )
	float GetStressReductionRate() const { return mStressReductionRate; }
	UFUNCTION( BlueprintPure, Category = "Stress" )
	float GetUnreachableTargetDamageStressMultiplier() const { return mUnreachableTargetDamageStressMultiplier; }
	UFUNCTION( BlueprintPure, Category = "Stress" )
	TArray<UKRStimulusAccumulator*> GetStimuliAccumulatorsStress() const;
	UFUNCTION( BlueprintPure, Category = "Stress" )
	TArray<UKRDamageTypeAccumulator*> GetDamageTypeAccumulatorsStress() const;

	UFUNCTION( BlueprintPure, Category = "Stun" )
	float GetStunDamageThreshold() const { return mStunDamageThreshold; }
	UFUNCTION( BlueprintPure, Category = "Stun" )
	float GetStunDamageDuration() const { return mStunDamageDuration; }
	UFUNCTION( BlueprintPure, Category = "Stun" )
	float GetStunDamageCooldownDuration() const { return mStunDamageCooldownDuration; }
	UFUNCTION( BlueprintPure, Category = "Stun" )
	float GetStunDamageReductionRate() const { return mStunDamageReductionRate; }

	// --- Events ---

	UFUNCTION( BlueprintImplementableEvent, Category = "Creature" )
	bool IsTamed() const;
	/** Shows on every machine that the creature eats an item that a player gave it. */
	UFUNCTION( NetMulticast, Reliable, BlueprintCallable, Category = "Creature" )
	void Multicast_ConsumeItem( TSubclassOf<UKRItemDescriptor> itemDescriptor, AKRPlayerController* playerController );
	UFUNCTION( BlueprintImplementableEvent, Category = "Creature" )
	void PlayConsumeItemEffect( TSubclassOf<UKRItemDescriptor> itemDescriptor, AKRPlayerController* playerController );

protected:
	void Died( AActor* thisActor ) override;
	/** A spawner whose cell is not loaded learns of the death when it comes back. */
	void TellSpawnerOfDeath();
	void DoRagdoll_Internal() override;

	/** Spawns what the creature leaves behind when it dies. */
	UFUNCTION( BlueprintNativeEvent, Category = "Creature" )
	void SpawnDeathItem();

	/** Shows an arachnid as a picture, or as it is. */
	UFUNCTION( BlueprintNativeEvent, Category = "Arachnophobia" )
	void ConfigureArachnophobiaMode( bool isArachnophobiaMode );
	UFUNCTION()
	void OnArachnophobiaModeChanged( bool isArachnophobiaMode );

	UFUNCTION()
	void OnCreatureStateChanged( AKRCreatureController* creatureController, ECreatureState previousState, ECreatureState newState );
	UFUNCTION()
	void OnRep_IsEnabled();
	UFUNCTION()
	void OnRep_IsStunned();

	/** The path that the spawner gave the creature, or null. */
	UPROPERTY( EditAnywhere, SaveGame, Category = "Movement" )
	TObjectPtr<AKRSplinePath> mSpline;

	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	bool mShouldOptimizeMeshWhenVisible = true;

	// --- Settings for navigation and movement ---

	/** The navigation agent whose mesh the creature walks on. */
	UPROPERTY( EditDefaultsOnly, Category = "Navigation" )
	FName mNavAgentName = TEXT( "Default" );

	UPROPERTY( EditDefaultsOnly, Category = "Navigation" )
	float mNavBoundsScale = 1.f;

	UPROPERTY( EditDefaultsOnly, Category = "Navigation" )
	bool mUseCapsuleRadiusInsteadOfBoundsForNavRadius = false;

	/** The navigation mesh exists within this radius around the creature. */
	UPROPERTY( EditDefaultsOnly, Category = "Navigation" )
	float mNavigationGenerationRadius = 7000.f;

	/** The navigation mesh vanishes beyond this radius. */
	UPROPERTY( EditDefaultsOnly, Category = "Navigation" )
	float mNavigationRemovalRadius = 8000.f;

	UPROPERTY( EditDefaultsOnly, Category = "Movement" )
	FFloatInterval mRoamingDistance = FFloatInterval( 500.f, 1000.f );

	/** In seconds. */
	UPROPERTY( EditDefaultsOnly, Category = "Movement" )
	FFloatInterval mRoamingWaitTime = FFloatInterval( 0.f, 5.f );

	/** The first defined speed is the one at the start. */
	UPROPERTY( EditDefaultsOnly, Category = "Movement" )
	TArray<FMoveSpeedPair> mMoveSpeedData;

	/** How fast the creature turns while it does not fight, in degrees per second. */
	UPROPERTY( EditDefaultsOnly, Category = "Movement" )
	float mDefaultRotationRate = 90.f;

	UPROPERTY( EditDefaultsOnly, Category = "Movement" )
	float mCombatRotationRate = 360.f;

	// --- Settings for behavior and actions ---

	UPROPERTY( EditDefaultsOnly, Category = "Behavior" )
	TObjectPtr<UBehaviorTree> mBehaviorTree;

	UPROPERTY( EditDefaultsOnly, Category = "Behavior" )
	TArray<FCreatureBehaviorOverride> mOverrideBehaviorTrees;

	/** The states that the creature never enters, as bits of ECreatureState. */
	UPROPERTY( EditDefaultsOnly, Category = "Behavior", meta = ( Bitmask, BitmaskEnum = "/Script/Tessellaris.ECreatureState" ) )
	uint8 mDisabledBehaviorStates = 0;

	UPROPERTY( EditDefaultsOnly, Category = "Action" )
	TArray<FCreatureAction> mCreatureActionsSetup;

	/** The first entry that matches interrupts the behavior tree. */
	UPROPERTY( EditDefaultsOnly, Category = "Action" )
	TArray<FCreatureActionInterrupt> mCreatureActionInterrupts;

	// --- Settings for senses and aggro ---

	UPROPERTY( EditDefaultsOnly, Category = "Perception" )
	FKRCreaturePerceptionSettings mPerceptionSettings;

	/** The first entry that matches a noise decides about it. */
	UPROPERTY( EditDefaultsOnly, Category = "Perception" )
	TArray<FNoiseToInvestigate> mNoiseTypesToInvestigate;

	/** How fast a target that is in sight is noticed, from 0 to 1 within a second, by its distance as a share of the sight radius. */
	UPROPERTY( EditDefaultsOnly, Category = "Perception" )
	TObjectPtr<UCurveFloat> mVisibilityGainRateCurve;

	/** A factor on mAggroGainRate, by the distance of the target as a share of the sight radius. */
	UPROPERTY( EditDefaultsOnly, Category = "Aggro" )
	TObjectPtr<UCurveFloat> mAggroGainRateCurve;

	/** How much aggro a visible target causes in a second. */
	UPROPERTY( EditDefaultsOnly, Category = "Aggro" )
	float mAggroGainRate = 100.f;

	/** How much aggro is lost in a second while the target is out of sight. */
	UPROPERTY( EditDefaultsOnly, Category = "Aggro" )
	float mAggroReductionRate = 5.f;

	UPROPERTY( EditDefaultsOnly, Category = "Aggro" )
	float mMaximumAggroLevel = 100.f;

	/** The creature fights a target whose aggro is greater than this. */
	UPROPERTY( EditDefaultsOnly, Category = "Aggro" )
	float mAggroFightThreshold = 75.f;

	/** How the creature regards other creatures. */
	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	TSubclassOf<UKRCreatureFamily> mCreatureFamily;

	/** A passive creature is hostile to nobody, and no creature is hostile to it. */
	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	bool mIsPassiveCreature = false;

	// --- Settings for stress ---

	/** The creature flees when its stress reaches this, which is also the most stress it can have. */
	UPROPERTY( EditDefaultsOnly, Category = "Stress" )
	float mFleeStressThreshold = 0.f;

	/** How much stress is lost in a second. */
	UPROPERTY( EditDefaultsOnly, Category = "Stress" )
	float mStressReductionRate = 0.f;

	/** The stress for each point of damage by somebody whom the creature sees but cannot reach. */
	UPROPERTY( EditDefaultsOnly, Category = "Stress" )
	float mUnreachableTargetDamageStressMultiplier = 0.f;

	UPROPERTY( EditDefaultsOnly, Instanced, Category = "Stress" )
	TArray<TObjectPtr<UKRStimulusAccumulator>> mStimuliStressAccumulators;

	UPROPERTY( EditDefaultsOnly, Instanced, Category = "Stress" )
	TArray<TObjectPtr<UKRDamageTypeAccumulator>> mDamageTypeStressAccumulators;

	// --- Settings for stuns. Times are in seconds ---

	UPROPERTY( EditDefaultsOnly, Category = "Stun" )
	bool mCanBeStunned = true;

	UPROPERTY( EditDefaultsOnly, Category = "Stun" )
	bool mCanBeStunnedByDamage = true;

	/** The accumulated damage that stuns the creature. */
	UPROPERTY( EditDefaultsOnly, Category = "Stun" )
	float mStunDamageThreshold = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Stun" )
	float mStunDamageDuration = 1.f;

	/** For this time from the start of a stun by damage, damage does not count towards another one. */
	UPROPERTY( EditDefaultsOnly, Category = "Stun" )
	float mStunDamageCooldownDuration = 5.f;

	/** How much of the accumulated damage is forgotten in a second. */
	UPROPERTY( EditDefaultsOnly, Category = "Stun" )
	float mStunDamageReductionRate = 1.f;

	// --- Settings for life and death ---

	/** The health that the creature regains in each second in which nothing bothers it. */
	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	float mPassiveHealthRegen = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	TSubclassOf<AKRItemPickup> mItemToDrop;

	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	TArray<TSubclassOf<UKRItemDescriptor>> mCreatureFood;

	UPROPERTY( EditDefaultsOnly, Category = "Creature" )
	int32 mAmountToEatWhenTamed = 0;

	/** Spawners of this creature start when a player comes this near. */
	UPROPERTY( EditDefaultsOnly, Category = "Spawning" )
	float mSpawnDistance = 10000.f;

	/** The creature vanishes when no player is this near. */
	UPROPERTY( EditDefaultsOnly, Category = "Spawning" )
	float mDespawnDistance = 12000.f;

	/** A spawner that is only active at night also works in the part of the day in which the sun stands no higher than this, from 0 to 1. */
	UPROPERTY( EditDefaultsOnly, Category = "Spawning" )
	float mDayTimePctCountAsNight = 0.f;

	// --- Settings for arachnophobia mode ---

	UPROPERTY( EditDefaultsOnly, Category = "Arachnophobia" )
	bool mIsArachnid = false;

	/** The pictures that can stand for the creature. One is chosen at random. */
	UPROPERTY( EditDefaultsOnly, Category = "Arachnophobia" )
	TArray<TObjectPtr<UMaterialInstance>> mArachnophobiaModeMaterials;

	/** Only arachnids have these three. */
	UPROPERTY( VisibleAnywhere, Transient, Category = "Arachnophobia" )
	TObjectPtr<UBillboardComponent> mArachnophobia_Sprite;

	UPROPERTY( VisibleAnywhere, Transient, Category = "Arachnophobia" )
	TObjectPtr<UMaterialBillboardComponent> mArachnophobia_Material;

	UPROPERTY( VisibleAnywhere, Transient, Category = "Arachnophobia" )
	TObjectPtr<UParticleSystemComponent> mArachnophobia_Particle;

	// --- State ---

	UPROPERTY( VisibleAnywhere, Category = "Creature" )
	TObjectPtr<USceneComponent> mEyeLocationComponent;

	UPROPERTY( Transient )
	TObjectPtr<AKRCreatureController> mCreatureController;

	UPROPERTY( Replicated )
	ECreatureState mCurrentBehaviorState = ECreatureState::CS_Default;

	UPROPERTY( ReplicatedUsing = OnRep_IsEnabled )
	EEnabled mIsEnabled = EEnabled::E_Unknown;

	UPROPERTY( ReplicatedUsing = OnRep_IsStunned )
	bool mIsStunned = false;

	UPROPERTY( EditAnywhere, SaveGame, Category = "Creature" )
	bool mIsPersistent = false;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRCreatureSpawner> mOwningSpawner;

	/** Names the spawner also while its cell is not loaded, when mOwningSpawner is lost. */
	UPROPERTY( SaveGame )
	FString mOwningSpawnerPath;

	FTimerHandle mStunTimerHandle;
	int32 mCachedNavAgentIndex = INDEX_NONE; // Among the supported agents of the navigation system.
	bool mIsRotationRateHeld = false;

private:
	void RenameActionArrayEntries();
	void CreateArachnophobiaComponents();
	/** Initializes all actions and interrupt tests. Empty entries are logged and skipped. */
	void InitializeActions( AController* controller );
	void InitializeInterrupts( AController* controller );
	static void StartActionInCooldown( UKRAction& action );
	void UpdateCreatureNavAgentProps();

	/** Applies everything that being switched on or off means to this machine. */
	void ApplyEnabled( bool isEnabled );
	void SetNavigationInvokerEnabled( bool isEnabled );
};

/** A creature that attacks players. */
UCLASS( Abstract )
class TESSELLARIS_API AKREnemy : public AKRCreature
{
	GENERATED_BODY()
};
