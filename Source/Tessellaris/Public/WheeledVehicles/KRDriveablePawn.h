#pragma once

#include "GameFramework/Pawn.h"
#include "Replication/KRConditionalPropertyReplicator.h"
#include "Replication/KRConditionalReplicationInterface.h"
#include "Save/KRSaveInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "KRDriveablePawn.generated.h"

class AKRCharacterPlayer;
class AKRPlayerController;
class UAnimSequence;
class UCameraComponent;
class UInputMappingContext;
class UKRGameUI;
class USpringArmComponent;
struct FInputActionValue;

/** The base of all that a player can drive or sit in. The server seats the character, and his controller then possesses this pawn. */
UCLASS( Abstract )
class TESSELLARIS_API AKRDriveablePawn : public APawn, public IKRSaveInterface, public IKRConditionalReplicationInterface
{
	GENERATED_BODY()

public:
	AKRDriveablePawn() { PrimaryActorTick.bCanEverTick = true; }

	// APawn
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void PreInitializeComponents() override;
	void Destroyed() override;
	void PossessedBy( AController* newController ) override;
	void UnPossessed() override;
	void OnRep_Controller() override;
	void OnRep_PlayerState() override;
	void PawnClientRestart() override;
	void CalcCamera( float deltaTime, FMinimalViewInfo& out_result ) override;
	void SetupPlayerInputComponent( UInputComponent* inputComponent ) override;

	// IKRSaveInterface
	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Makes conditional properties relevant only to the player who controls the pawn. */
	bool IsPropertyRelevantForConnection( UNetConnection* connection, const FProperty* property ) const override;

	/** Returns the seated player character, or null. */
	UFUNCTION( BlueprintPure, Category = "Driveable" )
	AKRCharacterPlayer* GetDriver() const { return mDriver; }
	UFUNCTION( BlueprintPure, Category = "Driveable" )
	FVector GetDriverExitOffset() const { return mDriverExitOffset; }
	UFUNCTION( BlueprintPure, Category = "Driveable" )
	UAnimSequence* GetDriverSeatAnimation() const { return mDriverSeatAnimation; }
	UFUNCTION( BlueprintPure, Category = "Driveable" )
	FName GetDriverSeatSocket() const { return mDriverSeatSocket; }
	UFUNCTION( BlueprintPure, Category = "Driveable" )
	bool IsDriverVisible() const { return mIsDriverVisible; }
	UFUNCTION( BlueprintPure, Category = "Driveable" )
	bool ShouldAttachDriver() const { return mShouldAttachDriver; }
	/** Returns whether the pawn runs, which it may go on doing after its driver has left. */
	UFUNCTION( BlueprintPure, Category = "Driveable" )
	bool IsDriving() const { return mIsDriving; }
	/** Returns whether any controller possesses the pawn, also one of an autopilot. Valid on clients too. */
	bool IsPossessed() const { return mIsPossessed; }
	/** Returns whether a character is seated and the pawn is possessed. The body of a player who has logged out is no active driver. */
	UFUNCTION( BlueprintPure, Category = "Driveable" )
	bool HasActiveDriver() const;
	/** Returns whether the player of this machine sits in the driver's seat. */
	bool HasLocalDriver() const;
	/** Returns false, because entering takes no time. */
	UFUNCTION( BlueprintPure, Category = "Driveable" )
	bool HasPendingDriver() const { return false; }
	/** Returns the game UI of the player who controls the pawn, or null. */
	UFUNCTION( BlueprintPure, Category = "Driveable" )
	UKRGameUI* GetGameUI() const;

	/** Refreshes the driver's status, and turns the pawn's cameras on for its own driver only. */
	virtual void UpdatePlayerStatus();
	/** Returns whether the pawn has no active driver and the character sits in nothing. Refuses null. */
	UFUNCTION( BlueprintPure, Category = "Driveable" )
	virtual bool CanDriverEnter( AKRCharacterPlayer* character );
	/** Seats a character, after letting out one who still sits there. Server only. */
	UFUNCTION( BlueprintCallable, BlueprintAuthorityOnly, Category = "Driveable" )
	virtual bool DriverEnter( AKRCharacterPlayer* driver );
	/** Releases the controller and lets the driver out. With keepDriving, the pawn goes on running. Server only. */
	UFUNCTION( BlueprintCallable, BlueprintAuthorityOnly, Category = "Driveable" )
	virtual bool DriverLeave( bool keepDriving = false );
	/** Lets the driver out of a pawn that stays in use. One whose autopilot is on drives on. */
	UFUNCTION( Server, Reliable )
	void Server_DriverLeave();
	/** Returns false while the input gate of the character's player blocks using. */
	UFUNCTION( BlueprintPure, Category = "Driveable" )
	virtual bool CanLeaveVehicle( AKRCharacterPlayer* character );
	/** Takes back what SetupPlayerInputComponent has bound for a local player, who calls it when he controls another pawn. */
	void ClearInputBindings( AKRPlayerController& player );
	/** Puts the character's body into the seat. The character calls it on every machine when it starts to drive. */
	virtual void AttachDriver( AKRCharacterPlayer* driver );
	/** Moves the driver to his exit, without changing who possesses what. */
	UFUNCTION( BlueprintCallable, Category = "Driveable" )
	void PlaceExitingDriver();
	/** Finds a place for a leaving character, at the offset or on the other side. Without a free one, gives the top of the pawn and returns false. */
	bool GetSafeExitLocation( const AKRCharacterPlayer* character, const FVector& exitOffset, FVector& out_location, FRotator& out_rotation ) const;
	/** Teleports a character to the place that GetSafeExitLocation finds. */
	void PlaceAtExit( AKRCharacterPlayer& character ) const;

	UPROPERTY( EditDefaultsOnly, Category = "Driver" )
	bool mShouldAttachDriver = true;

	/** Whether the driver is drawn in the seat. */
	UPROPERTY( EditDefaultsOnly, Category = "Driver" )
	bool mIsDriverVisible = false;

	UPROPERTY( EditDefaultsOnly, Category = "Driver" )
	FName mDriverSeatSocket;

	UPROPERTY( EditDefaultsOnly, Category = "Driver" )
	TObjectPtr<UAnimSequence> mDriverSeatAnimation;

	/** Where the driver gets out, relative to the pawn's location and yaw. */
	UPROPERTY( EditDefaultsOnly, Category = "Driver" )
	FVector mDriverExitOffset = FVector::ZeroVector;

protected:
	virtual void OnDrivingStatusChanged() {}
	virtual void AddInputBindings( UInputComponent* inputComponent );
	/** Called when the driver starts to leave, on the server and on his own machine. */
	virtual void LeavesVehicle() {}

	void SetDriving( bool isDriving );
	void Input_LeaveVehicle( const FInputActionValue& value );
	void ActivateCameraComponents();
	void DeactivateCameraComponents();

	UFUNCTION( BlueprintImplementableEvent, Category = "Driveable" )
	void ReceiveOnDriverLeave();
	/** The server calls it too. */
	UFUNCTION()
	void OnRep_Driver( AKRCharacterPlayer* previousDriver );
	UFUNCTION()
	void OnRep_IsDriving();

	UPROPERTY( Replicated )
	bool mIsPossessed = false;

	UPROPERTY( Replicated, Transient )
	FKRConditionalPropertyReplicator mPropertyReplicator;

	/** Bound while a local player controls the pawn. */
	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	TObjectPtr<UInputMappingContext> mMappingContext;

	UPROPERTY( EditDefaultsOnly, Category = "Input" )
	int32 mMappingContextPriority = 0;

	UPROPERTY()
	TSoftObjectPtr<USpringArmComponent> mSpringArmComponent;

	UPROPERTY()
	TSoftObjectPtr<UCameraComponent> mCameraComponent;

	UPROPERTY( ReplicatedUsing=OnRep_Driver )
	TObjectPtr<AKRCharacterPlayer> mDriver;

	UPROPERTY( ReplicatedUsing=OnRep_IsDriving )
	bool mIsDriving = false;

	/** Subclasses set it while their driver leaves, and ignore his input meanwhile. */
	bool mIsLeavingVehicle = false;

private:
	void SetPossessed( bool isPossessed );
	/** Returns the spring arm and the camera, as far as the pawn has them. */
	TArray<UActorComponent*> GetCameraComponents() const;
};
