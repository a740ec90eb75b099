#pragma once

#include "Buildables/KRClearanceInterface.h"
#include "Engine/TimerHandle.h"
#include "GameFramework/Actor.h"
#include "Save/KRSaveInterface.h"
#include "KRDestructibleActor.generated.h"

class UGeometryCollection;
class UGeometryCollectionComponent;
class UStaticMesh;
class UStaticMeshComponent;
struct FChaosPhysicsCollisionInfo;

/** How far a destructible actor is broken. */
UENUM( BlueprintType )
enum class EDestructibleActorState : uint8
{
	DSS_Intact,
	DSS_Fracturing,
	DSS_Destroyed,
};

/**
 * An object of the level that a suitable hit breaks for good. It stands as an ordinary mesh, flies apart when it is hit, and is gone some seconds later.
 *
 * The server decides the state. Every machine plays the fracture itself, from the replicated place and strength of the hit.
 */
UCLASS()
class TESSELLARIS_API AKRDestructibleActor : public AActor, public IKRSaveInterface, public IKRClearanceInterface
{
	GENERATED_BODY()

public:
	AKRDestructibleActor();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	/** Breaks the actor if the damage type damages destructibles. Other damage types only count while the actor is breaking. */
	float TakeDamage( float damage, const FDamageEvent& damageEvent, AController* instigator, AActor* damageCauser ) override;

	// IKRSaveInterface. A fracture cannot be continued, so it is saved as the destroyed state that it ends in. An intact actor is not saved.
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return mDestructibleActorState != EDestructibleActorState::DSS_Intact; }

	// IKRClearanceInterface
	void GetClearanceData_Implementation( TArray<FKRClearanceData>& out_data ) const override;

	/** Returns the mesh that stands for the intact actor. */
	virtual UStaticMeshComponent* GetDestructibleMesh() const { return mStaticMeshProxy; }

	/** Called on every machine when the actor begins to break. This body blasts the pieces away from the hit. */
	UFUNCTION()
	virtual void OnDestructibleFractured();
	/** Called on every machine when the actor is gone. */
	UFUNCTION()
	virtual void OnDesctructibleDestroyed() {}

	/** Changes the state and applies it. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Destruction" )
	void SetDestructibleActorState( EDestructibleActorState newState );
	UFUNCTION( BlueprintPure, Category = "Destruction" )
	EDestructibleActorState GetDestructibleActorState() const { return mDestructibleActorState; }
	/** Returns where the last hit came from. */
	UFUNCTION( BlueprintPure, Category = "Destruction" )
	FVector GetForceLocation() const { return mDestroyedByForceLocation; }
	/** Returns whether a chainsaw can fell the mesh. */
	UFUNCTION( BlueprintPure, Category = "Destruction" )
	bool IsMeshChainSawable( UStaticMesh* mesh ) const;

protected:
	/** Called on every machine when the actor begins to break. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Destruction" )
	void PlayDestructEffects();
	/** Called when a piece hits something, if mBindChaosPhysicsCollisionEvent is set. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Destruction" )
	void OnChaosPhysicsCollision( const FChaosPhysicsCollisionInfo& collisionInfo );

	/** The intact mesh. */
	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "Destruction" )
	TObjectPtr<UStaticMeshComponent> mStaticMeshProxy;

	/** The pieces into which the actor breaks. */
	UPROPERTY( EditAnywhere, Category = "Destruction" )
	TObjectPtr<UGeometryCollection> mGeometryCollection;

	/** The seconds from the hit until the pieces are removed. */
	UPROPERTY( EditAnywhere, Category = "Destruction" )
	float mDestructibleActorFractureTime = 10.f;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_DestructibleActorState )
	EDestructibleActorState mDestructibleActorState = EDestructibleActorState::DSS_Intact;

	/** Exists only while the actor is breaking. */
	UPROPERTY( Transient )
	TObjectPtr<UGeometryCollectionComponent> mGeometryCollectionComponent;

	FTimerHandle mDestructibleRemovalTimerHandle;

	UPROPERTY( EditAnywhere, Category = "Destruction" )
	float mDestructionImpulseScale = 1.f;

	UPROPERTY( EditAnywhere, Category = "Destruction" )
	bool mBindChaosPhysicsCollisionEvent = false;

	UPROPERTY( Replicated )
	FVector mDestroyedByForceLocation = FVector::ZeroVector;

	/** The strength of the blast, before mDestructionImpulseScale. */
	UPROPERTY( Replicated )
	float mRadialForceDestruction = 0.f;

	/** What has caused the last hit; only the server knows. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Destruction" )
	TObjectPtr<AActor> mDestroyedByActor;

	/** The space around the actor in which nothing can be built. */
	UPROPERTY( EditAnywhere, Category = "Clearance" )
	TArray<FKRClearanceData> mClearanceData;

	/** Marks a destroyed actor in older saves. */
	UPROPERTY( SaveGame )
	bool mHasBeenFractured = false;

private:
	/** Shows the state on this machine. The server calls it too, after each change. */
	UFUNCTION()
	void OnRep_DestructibleActorState();
	void ShowDestructibleMesh( bool isShown );
	void CreatePieces();
	void DestroyPieces();
	void OnFracturingFinished();

	/** Whether the actor is breaking while the running save has it as destroyed. */
	bool mIsFractureHiddenFromSave = false;
};
