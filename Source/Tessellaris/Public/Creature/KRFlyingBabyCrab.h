#pragma once

#include "Creature/KRCrabSwarm.h"
#include "Engine/TimerHandle.h"
#include "GameFramework/Actor.h"
#include "Math/Interval.h"
#include "KRFlyingBabyCrab.generated.h"

class AKRCharacterPlayer;
class AKRCrabHatcher;
class UKRDamageType;
class UProjectileMovementComponent;

/**
 * A small creature that flies in a swarm, hunts players and bursts on them. It has no controller and no tick.
 *
 * On the server, a timer chooses its target, and the creature subsystem steers all crabs in one parallel pass. Then the projectile movement component moves
 * it. Any damage makes it burst. Distances are in units, speeds in units per second, and weights are the shares of the wishes that steer it.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRFlyingBabyCrab : public AActor
{
	GENERATED_BODY()

public:
	AKRFlyingBabyCrab();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Destroyed() override;
	/** Lets this client's copy explode, because the server's crab has. */
	void TornOff() override;
	void PostNetReceiveLocationAndRotation() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Finds the crab's neighbours in the swarm, where it has the given index. Runs on a worker, and changes only this crab. */
	void FindNeighbours( const FKRCrabSwarm& swarm, int32 index );
	/** Steers the crab for one frame. Runs on a worker, and may only change this crab's velocity. */
	void TickMovement( float deltaTime );

	UFUNCTION( BlueprintCallable, Category = "Crab" )
	void Explode();
	/** Remembers that a player is an enemy, although he may have asked creatures to leave him alone until he attacks. */
	UFUNCTION( BlueprintCallable, Category = "Crab" )
	void RegisterHostilePlayer( AKRCharacterPlayer* player );
	UFUNCTION( BlueprintCallable, Category = "Crab" )
	void SetCurrentTarget( AActor* target );
	/** Sets the place around which the crab flies without a target. */
	UFUNCTION( BlueprintCallable, Category = "Crab" )
	void SetHomeLocation( const FVector& location ) { mHomeLocation = location; }

	/** Returns whether the crab may hunt an actor: a player, or a vehicle with a driver. */
	UFUNCTION( BlueprintPure, Category = "Crab" )
	bool IsValidTarget( AActor* actor ) const;
	UFUNCTION( BlueprintPure, Category = "Crab" )
	float GetAggroRadius() const { return mAggroRadius; }
	UFUNCTION( BlueprintPure, Category = "Crab" )
	float GetSwarmViewDistance() const { return mSwarmViewDistance; }
	UFUNCTION( BlueprintPure, Category = "Crab" )
	AActor* GetCurrentTarget() const { return mCurrentTarget; }
	UFUNCTION( BlueprintPure, Category = "Crab" )
	FVector GetHomeLocation() const { return mHomeLocation; }
	UFUNCTION( BlueprintPure, Category = "Crab" )
	UProjectileMovementComponent* GetProjectileMovementComp() const { return mProjectileMovementComponent; }

	/** The other crabs within mSwarmViewDistance. The creature subsystem finds them anew before each call of TickMovement. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Crab" )
	TArray<TObjectPtr<AKRFlyingBabyCrab>> mNearbyBabyCrabs;

protected:
	/** Called once on every machine that sees the crab, however it ends. A crab that leaves a client's sight has not ended. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Crab" )
	void OnExplode();
	/** Called on every machine. */
	UFUNCTION( BlueprintNativeEvent, Category = "Crab" )
	void OnCurrentTargetChanged( AActor* newTarget );

	/** The speed without a target is drawn from this range. */
	UPROPERTY( EditAnywhere, Category = "Crab|Speed" )
	FFloatInterval mMovementSpeedRange = FFloatInterval( 400.f, 700.f );

	/** The speed with a target is drawn from this range. */
	UPROPERTY( EditAnywhere, Category = "Crab|Speed" )
	FFloatInterval mMovementSpeedRangeCombat = FFloatInterval( 1000.f, 2000.f );

	UPROPERTY( EditAnywhere, Category = "Crab|Attack" )
	float mAggroRadius = 5000.f;

	/** The seconds between two searches for a target; 0 for a search in each frame. */
	UPROPERTY( EditAnywhere, Category = "Crab|Attack" )
	float mAggroTickRate = 1.f;

	UPROPERTY( EditAnywhere, Category = "Crab|Swarm" )
	float mSwarmViewDistance = 1000.f;

	/** What the crab does to whom it touches. */
	UPROPERTY( EditAnywhere, Instanced, Category = "Crab|Attack" )
	TArray<TObjectPtr<UKRDamageType>> mDamageTypes;

	/** The speed with which a touched character is pushed away. */
	UPROPERTY( EditAnywhere, Category = "Crab|Attack" )
	float mCharacterLaunchForce = 1000.f;

	/** Nearer to the target than this, the weight of flying to it grows from the minimum to the maximum. */
	UPROPERTY( EditAnywhere, Category = "Crab|Attack" )
	float mCombatTurnDistance = 2000.f;

	UPROPERTY( EditAnywhere, Category = "Crab|Attack" )
	FFloatInterval mCombatSteeringWeight = FFloatInterval( 0.25f, 3.f );

	/** The distance from home at which the weight of flying back reaches its maximum. */
	UPROPERTY( EditAnywhere, Category = "Crab|Idle" )
	float mHomeRadius = 1000.f;

	UPROPERTY( EditAnywhere, Category = "Crab|Idle" )
	FFloatInterval mHomeSteeringWeight = FFloatInterval( 0.5f, 1.f );

	/** The weight of flying straight on. */
	UPROPERTY( EditAnywhere, Category = "Crab|Idle" )
	float mIdleMovementWeight = 0.75f;

	UPROPERTY( EditAnywhere, Category = "Crab|Floor" )
	float mFloorAvoidanceHeight = 300.f;

	UPROPERTY( EditAnywhere, Category = "Crab|Floor" )
	float mFloorAvoidanceWeight = 1.f;

	/** How fast the direction of the random movement changes. */
	UPROPERTY( EditAnywhere, Category = "Crab|Erratic" )
	float mErraticMovementDirectionFrequency = 1.f;

	UPROPERTY( EditAnywhere, Category = "Crab|Erratic" )
	float mErraticMovementWeightFrequency = 0.5f;

	UPROPERTY( EditAnywhere, Category = "Crab|Erratic" )
	FFloatInterval mErraticMovementWeight = FFloatInterval( 0.f, 1.f );

	/** The distance that the crab keeps from the others is drawn from this range. */
	UPROPERTY( EditAnywhere, Category = "Crab|Swarm" )
	FFloatInterval mAvoidanceRadius = FFloatInterval( 300.f, 800.f );

	UPROPERTY( EditAnywhere, Category = "Crab|Swarm" )
	float mAvoidanceWeight = 1.f;

	/** The weights of staying together, without and with a target, and of flying in the same direction. */
	UPROPERTY( EditAnywhere, Category = "Crab|Swarm" )
	float mCohesionWeight = 0.3f;

	UPROPERTY( EditAnywhere, Category = "Crab|Swarm" )
	float mCohesionWeightCombat = 0.6f;

	UPROPERTY( EditAnywhere, Category = "Crab|Swarm" )
	float mCohesionDirectionWeight = 0.1f;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Crab" )
	FVector mHomeLocation = FVector::ZeroVector;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Crab" )
	TObjectPtr<UProjectileMovementComponent> mProjectileMovementComponent;

	UPROPERTY( Transient )
	TObjectPtr<AKRCrabHatcher> mParentCrabHatcher;

	UPROPERTY( ReplicatedUsing = OnRep_CurrentTarget )
	TObjectPtr<AActor> mCurrentTarget;

	UPROPERTY( ReplicatedUsing = OnRep_MovementSpeed )
	float mMovementSpeed = 600.f;

	UPROPERTY( ReplicatedUsing = OnRep_MovementSpeed )
	float mMovementSpeedCombat = 2000.f;

private:
	friend class AKRCrabHatcher;

	UFUNCTION()
	void OnRep_CurrentTarget() { OnCurrentTargetChanged( mCurrentTarget ); }
	UFUNCTION()
	void OnRep_MovementSpeed() { UpdateMaxSpeed(); }
	UFUNCTION()
	void OnClientSubsystemsValid();
	UFUNCTION()
	void OnOverlapBegin( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComponent, int32 otherBodyIndex,
		bool isFromSweep, const FHitResult& sweepResult );
	UFUNCTION()
	void OnDamageReceived( AActor* damagedActor, float damage, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser );

	void BeginPlayOnServer();
	/** Raises OnExplode unless that has happened. */
	void NotifyExplosion();
	void UpdateMaxSpeed();
	/** Schedules the next search for a target. The first one comes at a random time, so that crabs of the same age do not all search in the same frame. */
	void RestartAggroTimer( bool isFirst );
	void UpdateAggro();
	AActor* SelectAggroTarget( const TArray<AActor*>& targets ) const;

	// These add one wish each to the acceleration of the crab.
	void SteerTowardsTarget( FVector& steering ) const;
	void SteerTowardsHome( FVector& steering ) const;
	void SteerSwarmMovement( FVector& steering ) const;
	void SteerAvoidFloor( FVector& steering ) const;
	void SteerErraticMovement( FVector& steering ) const;
	/** Adds the difference between the current velocity and full speed in a direction. A zero direction brakes. */
	void SteerTowardsDirection( const FVector& direction, float weight, FVector& steering ) const;

	FKRCrabSwarm::FNeighbourSums mNeighbourSums; // Of mNearbyBabyCrabs.
	TArray<TWeakObjectPtr<AKRCharacterPlayer>> mHostilePlayers; // Each once.
	FTimerHandle mAggroTimerHandle;
	float mErraticMovementOffset = 0.f; // Lets each crab move differently.
	float mActiveAvoidanceRadius = 0.f;
	bool mHasExploded = false;
};
