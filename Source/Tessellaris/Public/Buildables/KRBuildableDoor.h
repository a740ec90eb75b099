#pragma once

#include "Buildables/KRBuildableWall.h"
#include "Engine/TimerHandle.h"
#include "Kismet/KismetMathLibrary.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRBuildableDoor.generated.h"

class APawn;

UENUM( BlueprintType )
enum class EDoorState : uint8
{
	DS_Closed,
	DS_Closing,
	DS_Open,
	DS_Opening,
};

UENUM( BlueprintType )
enum class EDoorConfiguration : uint8
{
	DC_Auto, // Opens for pawns.
	DC_Closed, // Locked.
	DC_Open, // Held open.
};

/**
 * A wall with a door that opens for pawns, and that players can hold open or lock.
 *
 * The server decides the state. Every machine moves its own leaf, which the door's material draws from a float of the mesh.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableDoor : public AKRBuildableWall, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRBuildableDoor( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	/** The indices of the mesh's floats for the position of the leaf, from 0 to 100, and for the light, which is 0 while the door is locked. */
	static constexpr int32 OpenAmountDataIndex = 12;
	static constexpr int32 LightDataIndex = 13;

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	bool IsUseable_Implementation() const override { return true; }
	/** Steps from automatic to locked, if the door can be locked, then to held open, and back to automatic. */
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;

	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;

	UFUNCTION( BlueprintPure, Category = "Door" )
	EDoorState GetDoorState() const { return mDoorState; }
	UFUNCTION( BlueprintPure, Category = "Door" )
	EDoorConfiguration GetCurrentDoorConfiguration() const { return mDoorConfiguration; }
	UFUNCTION( BlueprintPure, Category = "Door" )
	bool CanBeLocked() const { return mCanBeLocked; }
	UKRColoredInstanceMeshProxy* GetDoorComponent() const { return mMeshComponentProxy; }

	/** Returns whether an automatic door may close. By default, it may when no pawn is in its trigger. */
	UFUNCTION( BlueprintNativeEvent, Category = "Door" )
	bool CanClose() const;

	/** The handlers of the trigger box. */
	UFUNCTION()
	void OnOverlapBegin( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComp, int32 otherBodyIndex, bool fromSweep,
		const FHitResult& sweepResult );
	UFUNCTION()
	void OnEndOverlap( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComp, int32 otherBodyIndex );

	/** Makes a trigger box of the decoration template report pawns and vehicles to the door. */
	void ConfigureDynamicDecoratorComponent( USceneComponent* component ) override;

protected:
	/** Start the leaf moving on this machine, or turn it around. */
	void BeginOpening() { BeginMoving( true ); }
	void BeginClosing() { BeginMoving( false ); }
	/** Moves the leaf by one step of the timer. */
	void Update();
	/** Tells content that the door has come to rest. */
	void FinishedMoving( bool closed );
	void SetDoorLightFeedbackState( EDoorConfiguration configuration );

	UFUNCTION()
	void OnRep_DoorState();
	UFUNCTION()
	void OnRep_DoorConfiguration();

	// Events for sounds and effects. The first two fire only when the leaf starts from rest.
	UFUNCTION( BlueprintImplementableEvent, Category = "Door" )
	void OnBeginOpening();
	UFUNCTION( BlueprintImplementableEvent, Category = "Door" )
	void OnBeginClosing();
	UFUNCTION( BlueprintImplementableEvent, Category = "Door" )
	void OnFinishedOpening();
	UFUNCTION( BlueprintImplementableEvent, Category = "Door" )
	void OnFinishedClosing();
	UFUNCTION( BlueprintImplementableEvent, Category = "Door" )
	void OnMovementStateChanged( EDoorState oldState, EDoorState newState, float percentage );
	UFUNCTION( BlueprintImplementableEvent, Category = "Door" )
	void OnDoorConfigurationChanged( EDoorConfiguration newState );

	UPROPERTY( EditAnywhere, SaveGame, ReplicatedUsing = OnRep_DoorState, Category = "Door" )
	EDoorState mDoorState = EDoorState::DS_Closed;

	UPROPERTY( EditAnywhere, SaveGame, ReplicatedUsing = OnRep_DoorConfiguration, Category = "Door" )
	EDoorConfiguration mDoorConfiguration = EDoorConfiguration::DC_Auto;

	/** The pawns in the trigger on this machine. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<APawn>> mActiveOverlaps;

	bool mIsOpening = true;
	/** The position of the leaf, from 0 for closed to 100 for open. */
	float mOpenAmount = 0.f;
	FTimerHandle mMoveTimerHandle;

	UPROPERTY( EditDefaultsOnly, Category = "Door" )
	bool mCanBeLocked = false;

	/** The seconds between two steps of the leaf. With 0, the leaf never moves. */
	UPROPERTY( EditDefaultsOnly, Category = "Door" )
	float mAnimationRate = 0.f;

	/** How much of its 100 units the leaf moves in a second. */
	UPROPERTY( EditDefaultsOnly, Category = "Door" )
	float mMovementRate = 30.f;

	/** The curve by which the shown position follows mOpenAmount, with its exponent and its number of steps. */
	UPROPERTY( EditDefaultsOnly, Category = "Door" )
	TEnumAsByte<EEasingFunc::Type> EasingFunction = EEasingFunc::Linear;
	UPROPERTY( EditDefaultsOnly, Category = "Door" )
	float BlendExp = 2.f;
	UPROPERTY( EditDefaultsOnly, Category = "Door" )
	int32 Steps = 2;

private:
	/** Changes the state, acts on it and replicates it. Server only. */
	void SetDoorState( EDoorState state );
	void FitStateToConfiguration();
	void BeginMoving( bool opening );
	/** Sets the position of the leaf, and shows it. */
	void SetOpenAmount( float openAmount );
	/** Puts the leaf of an open or closed door where it belongs, unless it is on its way there. This machine may not have seen the door move. */
	void RestLeaf();
	void UpdateDoorCollision();
	void SetDoorCustomData( int32 index, float value );
};
