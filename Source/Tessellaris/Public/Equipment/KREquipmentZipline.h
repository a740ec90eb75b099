#pragma once

#include "Engine/TimerHandle.h"
#include "Equipment/KREquipment.h"
#include "KREquipmentZipline.generated.h"

class AKRBuildableWire;
class UKRCharacterMovementComponent;
class UKRNoise;
class UParticleSystem;

/**
 * Hand equipment for riding along power wires. While the player wants to grab, it looks for a wire above his view, and the movement component does the rest.
 *
 * The owner's machine and the server each decide when to grab and when to let go. Multicasts bring the other machines into the server's state.
 */
UCLASS()
class TESSELLARIS_API AKREquipmentZipline : public AKREquipment
{
	GENERATED_BODY()

public:
	AKREquipmentZipline();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Tick( float deltaSeconds ) override;
	void UnEquip() override;
	void DisableEquipment() override;

	UFUNCTION( BlueprintPure, Category = "Zipline" )
	bool GetWantToGrab() const { return mWantToGrab; }
	/** Sets whether the player wants to hold on to wires. Without the wish, a rider jumps off. */
	UFUNCTION( BlueprintCallable, Category = "Zipline" )
	void SetWantsToGrab( bool wantsToGrab );
	/** Returns whether the wire is gentle enough between two points. */
	UFUNCTION( BlueprintPure, Category = "Zipline" )
	bool CanGrab( AActor* actor, const FVector& point1, const FVector& point2 ) const;

	/** These start and end a ride on the owner's machine, and from the server on all others. */
	void ZiplineStart( AActor* ziplineActor, const FVector& point1, const FVector& point2, const FVector& actorForward );
	virtual void ZiplineEnd( FVector exitForce );
	/** Lets go of the wire without a launch. */
	UFUNCTION( BlueprintCallable, Category = "Zipline" )
	void DoDrop();

	/** Called in each frame of a ride, with the place at which the equipment touches the wire. */
	UFUNCTION( BlueprintNativeEvent, Category = "Zipline" )
	void PlayZiplineEffects( FVector inLocation );
	UFUNCTION( BlueprintImplementableEvent, Category = "Zipline" )
	void OnZiplineSprintStatusChanged( bool isSprinting );

protected:
	void HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent ) override;
	void AddEquipmentActionBindings() override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Zipline" )
	void OnWantToGrabChanged( bool newWantToGrab );
	UFUNCTION( BlueprintImplementableEvent, Category = "Zipline" )
	void StartZiplineEffects();
	UFUNCTION( BlueprintImplementableEvent, Category = "Zipline" )
	void StopZiplineEffects();
	UFUNCTION( BlueprintImplementableEvent, Category = "Zipline" )
	void ReapplyWantsToGrabAfterZiplineEnd( bool wantsToGrab );

	UPROPERTY( EditDefaultsOnly, Category = "Zipline" )
	TObjectPtr<UParticleSystem> mZiplineParticle;

	/** The speed of a jump off the wire, both upwards and along the view. */
	UPROPERTY( EditDefaultsOnly, Category = "Zipline" )
	float mZiplineJumpLaunchVelocity = 600.f;

	/** The steepest wire, as the sine of its slope. */
	UPROPERTY( EditDefaultsOnly, Category = "Zipline" )
	float mMaxZiplineAngle = 0.95f;

	/** The length and the radius of the sweep for a wire, and its distance from the view point. */
	UPROPERTY( EditDefaultsOnly, Category = "Zipline" )
	float mTraceDistance = 500.f;

	UPROPERTY( EditDefaultsOnly, Category = "Zipline" )
	float mTraceStartOffset = 300.f;

	UPROPERTY( EditDefaultsOnly, Category = "Zipline" )
	float mTraceRadius = 70.f;

	/** Draws the end of the sweep. */
	UPROPERTY( EditDefaultsOnly, Category = "Zipline" )
	bool mVisualizeTraceDistance = false;

	/** The noise of a ride, and the seconds between two of them. */
	UPROPERTY( EditDefaultsOnly, Category = "Zipline" )
	TSubclassOf<UKRNoise> mActiveNoise;

	UPROPERTY( EditDefaultsOnly, Category = "Zipline" )
	float mActiveNoiseFrequency = 0.2f;

	/** The seconds after a ride in which no wire can be grabbed. */
	UPROPERTY( EditDefaultsOnly, Category = "Zipline" )
	float mZiplineReattachCooldown = 1.f;

private:
	UFUNCTION( Server, Reliable )
	void Server_JumpExit();
	UFUNCTION( Server, Reliable )
	void Server_DoDrop();
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_ZiplineStart( AActor* ziplineActor, FVector point1, FVector point2, FVector actorForward );
	UFUNCTION( NetMulticast, Reliable )
	void Multicast_ZiplineEnd( FVector exitForce );
	UFUNCTION()
	void OnRep_WantToGrab();

	void Input_Crouch( const FInputActionValue& actionValue );
	void Input_Jump( const FInputActionValue& actionValue );
	void JumpExit();
	UKRCharacterMovementComponent* GetRiderMovement() const;
	bool IsRiding() const;
	void TryToGrab();
	void Local_ZiplineStart( AActor* ziplineActor, const FVector& point1, const FVector& point2, const FVector& actorForward );
	void Local_ZiplineEnd( const FVector& exitForce );
	void MakeActiveNoise();

	UPROPERTY( ReplicatedUsing=OnRep_WantToGrab )
	bool mWantToGrab = false;

	/** Set while a ride is being ended, which the movement component reports back. */
	bool mIsEndingRide = false;
	float mReattachCooldownTimer = 0.f;
	FTimerHandle mActiveNoiseTimerHandle;
};
