#pragma once

#include "AIController.h"
#include "Creature/KRCreature.h"
#include "Perception/AIPerceptionTypes.h"
#include "KRCreatureController.generated.h"

class AKRCharacterPlayer;
class AKRCreatureController;
class UDamageType;
class UKRCreatureAction;
class UKRDamageType;
class UNavigationPath;
class UNavigationQueryFilter;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams(
	FOnCreatureStateChanged, AKRCreatureController*, creatureController, ECreatureState, previousState, ECreatureState, newState );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnCreatureTargetChanged, AKRCreatureController*, creatureController, AActor*, newTarget );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams(
	FOnCreatureTargetVisibilityChanged, AKRCreatureController*, creatureController, AActor*, target, bool, isVisible );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnCreatureCurrentActionChanged, UKRCreatureAction*, newAction );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_ThreeParams( FOnCreatureNoisePerceived, AActor*, actor, FAIStimulus, stimulus, TSubclassOf<UKRNoise>, noiseType );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnCreatureActionSelectionComplete, UKRAction*, selectedAction );

/** How well a creature must see a target to choose it. */
UENUM( BlueprintType )
enum class ETargetVisibilityRequirement : uint8
{
	TVR_None,
	TVR_Visible,
	TVR_RecentlyVisible, // The creature still remembers the sight of it.
};

/** How angry a creature is with one target. */
USTRUCT( BlueprintType )
struct FKRCreatureAggroData
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Aggro" )
	TObjectPtr<AActor> Target;

	/** From 0 to the creature's maximum. */
	UPROPERTY( BlueprintReadOnly, Category = "Aggro" )
	float Aggro = 0.f;

	/** Whether the creature has noticed the target by sight, and still sees it. */
	UPROPERTY( BlueprintReadOnly, Category = "Aggro" )
	bool IsVisible = false;
};

/** How well a creature sees one target. */
USTRUCT( BlueprintType )
struct FKRCreatureVisibilityData
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Visibility" )
	TObjectPtr<AActor> Target;

	/** Grows from 0 to 1 while the target is in sight. At 1, the creature notices it. */
	UPROPERTY( BlueprintReadOnly, Category = "Visibility" )
	float VisibilityLevel = 0.f;

	/** Whether the target is in sight now. */
	UPROPERTY( BlueprintReadOnly, Category = "Visibility" )
	bool IsPerceived = false;

	/** Whether the level has reached 1 and has not fallen since. */
	UPROPERTY( BlueprintReadOnly, Category = "Visibility" )
	bool IsActivelyVisible = false;
};

/** Damage that a creature remembers. */
USTRUCT( BlueprintType )
struct FKRRecentDamageTaken
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Damage" )
	TObjectPtr<const UKRDamageType> DamageType;

	/** The world time in seconds. */
	UPROPERTY( BlueprintReadOnly, Category = "Damage" )
	float Timestamp = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Damage" )
	float Amount = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Damage" )
	TObjectPtr<AActor> DamageCauser;

	UPROPERTY( BlueprintReadOnly, Category = "Damage" )
	TObjectPtr<AController> DamageInstigator;

	/** Where the creature was. */
	UPROPERTY( BlueprintReadOnly, Category = "Damage" )
	FVector DamageLocation = FVector::ZeroVector;
};

/** A path to a target that was found a short time ago. */
USTRUCT( BlueprintType )
struct FKRCreaturePathToTarget
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Path" )
	TObjectPtr<AActor> Target;

	/** The world time in seconds. */
	UPROPERTY( BlueprintReadOnly, Category = "Path" )
	float TimeCached = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Path" )
	TObjectPtr<UNavigationPath> PathObject;

	UPROPERTY( BlueprintReadOnly, Category = "Path" )
	TSubclassOf<UNavigationQueryFilter> QueryFilter;
};

/**
 * The mind of a creature, on the server.
 *
 * It remembers what the creature sees, at whom it is angry and how stressed it is, and derives its state from that in each frame. The creature's behavior
 * tree decides what to do in that state, and reports here which action and which target it has chosen.
 *
 * Most functions that change what the state depends on take a flag: with it the state follows at once, and otherwise in the next frame. In both cases it
 * waits for an action that is not cancelled by a change of state.
 */
UCLASS()
class TESSELLARIS_API AKRCreatureController : public AAIController
{
	GENERATED_BODY()

public:
	AKRCreatureController( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void Tick( float deltaTime ) override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	UFUNCTION( BlueprintPure, Category = "Creature" )
	AKRCreature* GetControlledCreature() const { return mControlledCreature; }
	/** Called by the creature when it dies. Lets go of the creature, and destroys the controller. */
	virtual void CreatureDied();
	/** Switches the controller with its behavior tree and its senses on or off. The creature keeps it off while it is stunned or switched off itself. */
	UFUNCTION( BlueprintCallable, Category = "Creature" )
	void SetEnabled( bool enabled );

	/** Writes the creature's spawner, path and roaming distances to the blackboard. Does nothing without a creature. */
	void WriteCreatureToBlackboard( UBlackboardComponent& blackboard ) const;

	// --- State, in KRCreatureController_State.cpp ---

	UFUNCTION( BlueprintPure, Category = "State" )
	ECreatureState GetCurrentCreatureState() const { return mCurrentBehaviorState; }
	/** Returns whether the mask has the bit of the current state. */
	UFUNCTION( BlueprintPure, Category = "State" )
	bool CheckCurrentState( UPARAM( meta = ( Bitmask, BitmaskEnum = "/Script/Tessellaris.ECreatureState" ) ) int32 stateMask ) const;
	/** Returns the state that the creature should be in now. */
	UFUNCTION( BlueprintPure, Category = "State" )
	virtual ECreatureState GetDesiredCreatureState() const;
	/** Returns whether the state has changed. Refuses a state that creatures of this kind do not have. */
	UFUNCTION( BlueprintCallable, Category = "State" )
	bool SetCurrentCreatureState( ECreatureState newState );
	/** Updates the state now or in the next frame. Returns true if the update is still to come. */
	UFUNCTION( BlueprintCallable, Category = "State" )
	bool TriggerStateUpdate( bool immediate );
	/** Updates the state now, unless an action must end first. Returns true if the update is still to come. */
	bool UpdateCreatureState() { return TriggerStateUpdate( true ); }

	UFUNCTION( BlueprintPure, Category = "State" )
	bool IsFleeing() const { return mIsFleeing; }
	void SetCreatureFleeState( bool isFleeing );

	UPROPERTY( BlueprintAssignable, Category = "State" )
	FOnCreatureStateChanged mOnCreatureStateChanged;

	// --- Actions, in KRCreatureController_State.cpp ---

	UFUNCTION( BlueprintPure, Category = "Action" )
	UKRCreatureAction* GetCurrentAction() const { return mCurrentAction; }
	/** Called by the actions: with themselves when their main phase starts, and with null when they end. */
	void SetCurrentAction( UKRCreatureAction* newAction );
	/** Called by the behavior tree when it has chosen an action. */
	UFUNCTION( BlueprintCallable, Category = "Action" )
	void OnActionSelectionComplete( UKRAction* selectedAction );

	UPROPERTY( BlueprintAssignable, Category = "Action" )
	FOnCreatureCurrentActionChanged mOnCreatureCurrentActionChanged;

	UPROPERTY( BlueprintAssignable, Category = "Action" )
	FOnCreatureActionSelectionComplete mOnActionSelectionComplete;

	// --- Movement, in KRCreatureController_Movement.cpp ---

	/** If the move fails, frees the creature if it is stuck, and tries once more. */
	FPathFollowingRequestResult MoveTo( const FAIMoveRequest& moveRequest, FNavPathSharedPtr* out_path = nullptr ) override;
	void UpdateControlRotation( float deltaTime, bool updatePawn = true ) override;
	/** Puts a creature that has left the navigation mesh back onto it. Returns whether it was moved. */
	UFUNCTION( BlueprintCallable, Category = "Movement" )
	bool TryUnstuckCreature();
	UFUNCTION( BlueprintPure, Category = "Movement" )
	bool IsStuck() const { return mIsStuck; }
	/** Returns whether the creature tilts with the floor. */
	bool AlignsRotationToFloor() const { return mAlignRotationToFloor; }

	/** These two are called by the creature's movement component. The first one returns whether the creature is still stuck. */
	bool OnCreatureStuckInGeometry();
	void OnCreatureMovementModeChanged( EMovementMode previousMovementMode, uint8 previousCustomMode );

	// --- Whom the creature may attack, in KRCreatureController_Targets.cpp ---

	/** Returns whether the actor can be a target at all: a living character which, if it is a player's, somebody controls. */
	virtual bool IsValidTarget( const AActor* actor ) const;
	virtual bool CanBeHostileTowards( const AActor* actor ) const;
	/** Returns what the player's own rules and the start of his game say about that. */
	bool CanBeHostileAgainstPlayer( const AKRCharacterPlayer* player ) const;
	/** Returns whether the actor can stress the creature. */
	UFUNCTION( BlueprintNativeEvent, BlueprintPure, Category = "Aggro" )
	bool IsActorConsideredThreat( const AActor* actor ) const;
	UFUNCTION( BlueprintNativeEvent, BlueprintPure, Category = "Aggro" )
	bool CanBeAlertedByTarget( const AActor* target ) const;
	/** Returns whether no player is among the targets. */
	bool IsReadyToDespawn() const;

	// --- What the creature sees, in KRCreatureController_Targets.cpp ---

	UFUNCTION( BlueprintPure, Category = "Visibility" )
	TArray<FKRCreatureVisibilityData> GetVisibleTargets() const { return mVisibleTargets; }
	/** Returns 0 for an unknown target. */
	UFUNCTION( BlueprintPure, Category = "Visibility" )
	float GetVisibilityLevelForTarget( AActor* target ) const;
	/** Returns whether the creature has noticed the target. */
	UFUNCTION( BlueprintPure, Category = "Visibility" )
	bool IsTargetFullyVisible( AActor* target ) const;
	void SetVisibilityPerceivedForTarget( AActor* target, bool isPerceived );

	UPROPERTY( BlueprintAssignable, Category = "Visibility" )
	FOnCreatureTargetVisibilityChanged mOnCreatureTargetVisibilityChanged;

	// --- Aggro, in KRCreatureController_Targets.cpp ---

	UFUNCTION( BlueprintPure, Category = "Aggro" )
	TArray<FKRCreatureAggroData> GetAggroTargets() const { return mAggroTargets; }
	/** Returns 0 for an unknown target. */
	UFUNCTION( BlueprintPure, Category = "Aggro" )
	float GetAggroForTarget( const AActor* target ) const;
	UFUNCTION( BlueprintCallable, Category = "Aggro" )
	void SetAggroForTarget( AActor* target, float newAggro, bool bImmediateStateUpdate );
	UFUNCTION( BlueprintCallable, Category = "Aggro" )
	void ModifyAggroForTarget( AActor* target, float aggroModification, bool bImmediateStateUpdate );
	/** Forgets all targets. */
	UFUNCTION( BlueprintCallable, Category = "Aggro" )
	void NullifyAllAggro( bool bImmediateStateUpdate );

	// --- The choice of a target, in KRCreatureController_Targets.cpp ---

	// In a fight, only targets that the creature would fight are chosen. A minimum of 0 lets all pass.

	UFUNCTION( BlueprintPure, Category = "Target" )
	TArray<AActor*> GetAllTargets( ETargetVisibilityRequirement visibilityRequirement, float minimumAggro ) const;
	UFUNCTION( BlueprintPure, Category = "Target" )
	AActor* GetHighestAggroTarget( ETargetVisibilityRequirement visibilityRequirement, float minimumAggro ) const;
	UFUNCTION( BlueprintPure, Category = "Target" )
	AActor* GetClosestTarget( ETargetVisibilityRequirement visibilityRequirement, float minimumAggro ) const;
	UFUNCTION( BlueprintPure, Category = "Target" )
	AActor* GetRandomTarget( ETargetVisibilityRequirement visibilityRequirement, float minimumAggro ) const;
	/** Prefers targets with much aggro. */
	UFUNCTION( BlueprintPure, Category = "Target" )
	AActor* GetRandomWeightedTarget( ETargetVisibilityRequirement visibilityRequirement, float minimumAggro ) const;
	/** Returns the nearest actor that the creature has noticed and that alerts it. */
	UFUNCTION( BlueprintPure, Category = "Target" )
	AActor* GetNearestAlertTarget() const;

	UFUNCTION( BlueprintPure, Category = "Target" )
	AActor* GetCurrentTarget() const { return mCurrentTarget; }
	/** Sets whom the creature attacks and looks at; null for nobody. */
	UFUNCTION( BlueprintCallable, Category = "Target" )
	void SetCurrentTarget( AActor* newTarget );

	UPROPERTY( BlueprintAssignable, Category = "Target" )
	FOnCreatureTargetChanged mOnCreatureTargetChanged;

	/** Returns the path to a target, which is at most cacheLifetime seconds old. It can be null or invalid. */
	UFUNCTION( BlueprintCallable, Category = "Target" )
	UNavigationPath* GetCachedPathToTarget( AActor* target, float cacheLifetime, TSubclassOf<UNavigationQueryFilter> queryFilter );

	// --- Senses and damage, in KRCreatureController_Senses.cpp ---

	UFUNCTION()
	virtual void OnTargetPerceptionUpdated( AActor* actor, FAIStimulus stimulus );
	UFUNCTION()
	virtual void OnPawnTakeDamage( AActor* damagedActor, float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser );

	/** These two tell content what the creature has heard and felt. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Perception" )
	void OnNoisePerceived( AActor* actor, const FAIStimulus& stimulus, TSubclassOf<UKRNoise> noiseType );
	UFUNCTION( BlueprintImplementableEvent, Category = "Damage" )
	void OnCreatureTakeAnyDamage( float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser );

	UPROPERTY( BlueprintAssignable, Category = "Perception" )
	FOnCreatureNoisePerceived mOnNoisePerceived;

	/** Returns where the creature has last noticed what threatens it, and where and by whom it was hurt. */
	UFUNCTION( BlueprintPure, Category = "Perception" )
	TArray<FVector> GetKnownThreatLocations() const;

	// --- Stress, in KRCreatureController_Senses.cpp ---

	UFUNCTION( BlueprintPure, Category = "Stress" )
	float GetStressLevel() const { return mStressLevel; }
	UFUNCTION( BlueprintCallable, Category = "Stress" )
	void ModifyStressLevel( float stressModification, bool bImmediateStateUpdate );
	UFUNCTION( BlueprintCallable, Category = "Stress" )
	void SetStressLevel( float newStress, bool bImmediateStateUpdate );
	/** Makes the creature flee. */
	UFUNCTION( BlueprintCallable, Category = "Stress" )
	void SetStressLevelToMax( bool bImmediateStateUpdate );
	/** These two return the stress that something causes; 0 if the actor is no threat. */
	UFUNCTION( BlueprintPure, Category = "Stress" )
	float GetStressAccumulationFromStimulus( AActor* inActor, const FAIStimulus& stimulus ) const;
	UFUNCTION( BlueprintPure, Category = "Stress" )
	float GetStressAccumulationFromDamage( AActor* inActor, float damageAmount, const UKRDamageType* damageType ) const;

	// --- Investigation, in KRCreatureController_Investigation.cpp ---

	virtual bool ShouldInvestigateStimulus( AActor* actor, const FAIStimulus& stimulus ) const;
	bool ShouldInvestigateNoise( AActor* actor, const FAIStimulus& stimulus ) const;
	/** Finds where the latest thing worth investigating was. Returns false if there is none. */
	UFUNCTION( BlueprintPure, Category = "Perception" )
	bool GetStimulusLocationToInvestigate( FVector& out_location ) const;
	/** Finds the latest noise that alerts the creature. Returns false if there is none, or if it was too far away. */
	UFUNCTION( BlueprintPure, Category = "Perception" )
	bool GetNearestAlertLocation( FVector& out_location ) const;
	/** Returns the pawn of a controller, the character that carries an equipment, and otherwise the actor itself. */
	AActor* GetActualPerceivedActor( AActor* actor ) const;

	/** One entry for each target, in the order in which the targets were first noticed. */
	UPROPERTY( BlueprintReadOnly, Category = "Aggro" )
	TArray<FKRCreatureAggroData> mAggroTargets;

protected:
	void OnPossess( APawn* inPawn ) override;
	void OnUnPossess() override;
	bool InitializeBlackboard( UBlackboardComponent& blackboardComp, UBlackboardData& blackboardAsset ) override;

	UFUNCTION()
	void OnCreatureStunChanged( bool isStunned );

	/** Called before mOnCreatureStateChanged is broadcast. Starts and stops the passive healing. */
	UFUNCTION( BlueprintNativeEvent, Category = "State" )
	void OnCreatureStateChanged( ECreatureState previousState, ECreatureState newState );
	UFUNCTION( BlueprintNativeEvent, Category = "Action" )
	void OnInterruptActionFinished( bool success );
	/** Called when the creature notices a target by sight, and when it loses it. */
	UFUNCTION( BlueprintNativeEvent, Category = "Visibility" )
	void OnTargetVisibilityChanged( AActor* target, bool isVisible );

	/** A noise alerts the creature only within this distance. */
	UPROPERTY( EditDefaultsOnly, Category = "Perception" )
	float mNoiseAlertDistance = 1000.f;

	UPROPERTY( EditDefaultsOnly, Category = "Movement" )
	bool mAlignRotationToFloor = false;

	/** The seconds for which damage is remembered; 0 for not at all. */
	UPROPERTY( EditDefaultsOnly, Category = "Damage" )
	float mRecentDamageMaxAge = 5.f;

	UPROPERTY( Transient )
	TObjectPtr<UKRCreatureAction> mCurrentAction;

	/** Who has damaged the creature since it last calmed down. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<AController>> mAggressors;

	UPROPERTY( Transient )
	TArray<FKRCreatureVisibilityData> mVisibleTargets;

	UPROPERTY( Transient )
	TObjectPtr<AActor> mCurrentTarget;

	UPROPERTY( Transient )
	TArray<FKRCreaturePathToTarget> mCachedPathToTargets;

	/** The oldest damage comes first. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Damage" )
	TArray<FKRRecentDamageTaken> mRecentDamageTaken;

	/** From 0 to the creature's threshold for fleeing. */
	UPROPERTY( Transient )
	float mStressLevel = 0.f;

	/** A copy of the entry that is running. */
	UPROPERTY( Transient )
	FCreatureActionInterrupt mRunningInterrupt;

	UPROPERTY( Transient )
	TObjectPtr<AKRCreature> mControlledCreature;

	UPROPERTY( Transient )
	ECreatureState mCurrentBehaviorState = ECreatureState::CS_Default;

	FTimerHandle mClearRecentDamageTimerHandle;
	FTimerHandle mHealthRegenHandle;
	FTimerHandle mStunDamageCooldownHandle; // While this timer runs, damage does not count towards a stun.
	float mAccumulatedStunDamage = 0.f;
	bool mIsFleeing = false;
	bool mPendingStateUpdate = false;
	bool mIsRunningInterrupt = false;
	bool mIsStuck = false;

private:
	void ConfigureSenses();
	void SubscribeToPawnDamage();
	void UnSubscribeToPawnDamage();

	bool MustWaitForCurrentAction() const;
	bool IsCurrentActionRunning() const;
	bool HasSomethingToInvestigate() const;
	void UpdateFleeingState( float deltaTime );
	void TickCreatureHealthRegen();
	void TryCreatureActionInterrupt();
	/** Returns whether the tests of an interrupt pass and its action can run now. */
	bool CanInterrupt( const FCreatureActionInterrupt& interrupt ) const;
	void StartInterrupt( const FCreatureActionInterrupt& interrupt );

	FKRCreatureVisibilityData* FindVisibilityData( const AActor* target );
	const FKRCreatureVisibilityData* FindVisibilityData( const AActor* target ) const;
	FKRCreatureAggroData* FindAggroData( const AActor* target );
	const FKRCreatureAggroData* FindAggroData( const AActor* target ) const;
	/** Returns the target's entry, which is added if the creature may be hostile towards it; otherwise null. The pointer is only valid until the next call. */
	FKRCreatureAggroData* GetOrRegisterAggroTarget( AActor* target );
	void UpdateVisibilityData( float deltaTime );
	/**
	 * Reads from the perception component which targets are in sight. Its events alone are not enough: they only tell of changes, and not of those of an
	 * actor that was no valid target at the time, or that the creature has forgotten since.
	 */
	void UpdatePerceivedTargets();
	void UpdateAggroData( float deltaTime );
	void RegisterVisibleAggroTargets();
	void UpdateVisibilityLevel( FKRCreatureVisibilityData& data, float deltaTime );
	void UpdateAggroLevel( FKRCreatureAggroData& data, float deltaTime );
	/** Evaluates a curve at the distance of an actor, as a share of the sight radius. Returns 0 without a curve and for a blind creature. */
	float EvaluateAtSightDistance( const UCurveFloat* curve, const AActor* target ) const;

	bool IsAggroTargetVisible( const FKRCreatureAggroData& aggroData, ETargetVisibilityRequirement visibilityRequirement ) const;
	/** Returns whether the target can be chosen in the current state. */
	bool FilterAggroTarget( const FKRCreatureAggroData& aggroData ) const;
	/** Returns the entries that can be chosen as a target, in their order. */
	TArray<const FKRCreatureAggroData*> GetCandidates( ETargetVisibilityRequirement visibilityRequirement, float minimumAggro ) const;

	/** Makes the creature react to an actor that it has noticed: with aggro, with stress, and by telling a player. */
	void SenseActor( AActor* actor, const FAIStimulus& stimulus );
	void RaiseAggroByFamily( AActor* actor );
	void ShareAggroOfPack( AActor* actor );
	void RememberDamage( float damageAmount, const UKRDamageType* damageType, AController* instigatedBy, AActor* damageCauser );
	void RememberAggressor( AController* instigatedBy );
	void StressFromUnreachableAttacker( float damageAmount, AController* instigatedBy );
	void AccumulateStunDamage( float damageAmount, bool alwaysCausesStun );
	void ClearOutdatedRecentDamageTaken();
	void OnStunDamageCooldownFinished();
	/** Sets the stress, unless stress is switched off in the world. Returns whether it is not. */
	bool ApplyStress( float newStress );
};
