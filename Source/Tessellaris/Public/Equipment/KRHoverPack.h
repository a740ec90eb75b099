#pragma once

#include "Engine/TimerHandle.h"
#include "Equipment/KREquipment.h"
#include "KRHoverPack.generated.h"

class AKRBuildableRailroadTrack;
class UKRCharacterMovementComponent;
class UKRNoise;
class UKRPowerConnectionComponent;
class UKRPowerInfoComponent;

UENUM( BlueprintType )
enum class EHoverPackMode : uint8
{
	HPM_Inactive,
	HPM_Hover,
	HPM_HoverSlowFall,
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FConnectionLocationUpdated, FVector, newLocation );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FConnectionStatusUpdated, bool, hasConnection );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FHoverModeChanged, EHoverPackMode, newMode );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FRangeWarningToggle, bool, isInWarningRange );

/**
 * Back equipment that lets its wearer hover near a powered connection of a building, or near a railroad track whose third rail has power.
 *
 * The server searches for the nearest connection, and joins the pack to its circuit by a hidden connection, so that the circuit feeds the pack. Holding
 * jump during a fall starts to hover; without a connection it slows the fall, for as long as the pack has power left.
 */
UCLASS()
class TESSELLARIS_API AKRHoverPack : public AKREquipment
{
	GENERATED_BODY()

public:
	AKRHoverPack();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Tick( float deltaSeconds ) override;

	// AKREquipment
	void UnEquip() override;
	void OnCharacterMovementModeChanged( EMovementMode previousMode, uint8 previousCustomMode, EMovementMode newMode, uint8 newCustomMode ) override;
	float GetCharacterUseDistanceOverride() const override;

	/** Changes the mode and, with applyMovement, the wearer's movement mode. Hovering needs a connection, and a slow fall needs power that is left. */
	void SetHoverMode( EHoverPackMode mode, bool applyMovement );
	/** Ends hovering until the player starts it again. On a client, also tells the server. */
	UFUNCTION( BlueprintCallable, Category = "Hover Pack" )
	void PlayerStopHover();

	// These belong to the server.

	/** Looks for the nearest connection or track in range, and joins the pack to it. Then the wearer starts or stops hovering, as that allows. */
	void ConnectToNearestPowerConnection();
	void ConnectToPowerConnection( UKRPowerConnectionComponent* connection );
	void ConnectToRailroadTrack( AKRBuildableRailroadTrack* track );
	void DisconnectFromCurrentPowerConnection();

	UFUNCTION( BlueprintPure, Category = "Hover Pack" )
	EHoverPackMode GetCurrentHoverMode() const { return mCurrentHoverMode; }
	UFUNCTION( BlueprintPure, Category = "Hover Pack" )
	bool IsHoverActive() const { return mCurrentHoverMode != EHoverPackMode::HPM_Inactive; }
	UFUNCTION( BlueprintPure, Category = "Hover Pack" )
	bool HasConnection() const { return mHasConnection; }
	/** Returns the connection that feeds the pack; null on a client. */
	UFUNCTION( BlueprintPure, Category = "Hover Pack" )
	UKRPowerConnectionComponent* GetConnectedToComponent() const { return mCurrentPowerConnection; }
	/** Returns the track whose third rail feeds the pack, or null. */
	UFUNCTION( BlueprintPure, Category = "Hover Pack" )
	AKRBuildableRailroadTrack* GetCurrentRailroadTrack() const { return mCurrentRailroadTrack; }
	/** Returns the location of the connection, or the point of the track that is nearest to the wearer. */
	UFUNCTION( BlueprintPure, Category = "Hover Pack" )
	FVector GetCurrentConnectionLocation() const;
	UFUNCTION( BlueprintPure, Category = "Hover Pack" )
	bool ShouldDisplayRangeWarning() const { return mDisplayRangeWarning; }

	/** Returns the wearer's height above that location; 0 without a connection. */
	UFUNCTION( BlueprintPure, Category = "Hover Pack" )
	float GetHeightAboveCurrentConnection() const;
	/** Returns the distance to that location; the range without a connection. */
	UFUNCTION( BlueprintPure, Category = "Hover Pack" )
	float GetDistanceFromCurrentConnection() const;
	/** Returns the square of the distance's share of the range, horizontal or vertical, whichever is larger; 1 at most, and without a connection. */
	UFUNCTION( BlueprintPure, Category = "Hover Pack" )
	float GetNormalizedDistanceFromConnection() const;
	UFUNCTION( BlueprintPure, Category = "Hover Pack" )
	float GetMaxDistanceFromCurrentConnection() const { return mPowerConnectionSearchRadius; }

	UFUNCTION( BlueprintPure, Category = "Hover Pack" )
	float GetCurrentPowerLevel() const { return mCurrentPowerLevel; }
	UFUNCTION( BlueprintPure, Category = "Hover Pack" )
	float GetPowerCapacity() const { return mPowerCapacity; }
	UFUNCTION( BlueprintPure, Category = "Hover Pack" )
	float GetNormalizedPowerLevel() const { return mCurrentPowerLevel / mPowerCapacity; }

	float GetMaxSpeed( bool isSprinting ) const { return GetHoverSpeed( isSprinting ); }
	float GetHoverSpeed( bool isSprinting ) const { return mHoverSpeed * GetSprintFactor( isSprinting ); }
	float GetHoverAccelerationSpeed( bool isSprinting ) const { return mHoverAccelerationSpeed * GetSprintFactor( isSprinting ); }
	float GetFriction() const { return mHoverFriction; }
	float GetFallSpeedLimitWhenPowered() const { return mFallSpeedLimitWhenPowered; }

	UPROPERTY( BlueprintAssignable, Category = "Hover Pack" )
	FConnectionLocationUpdated ConnectionLocationUpdatedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Hover Pack" )
	FConnectionStatusUpdated ConnectionStatusUpdatedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Hover Pack" )
	FHoverModeChanged HoverModeChangedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Hover Pack" )
	FRangeWarningToggle RangeWarningToggleDelegate;

protected:
	void AddEquipmentActionBindings() override;

	/** These three are called together with the delegates. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Hover Pack" )
	void K2_OnHoverModeChanged( EHoverPackMode newMode, EHoverPackMode previousMode );
	UFUNCTION( BlueprintImplementableEvent, Category = "Hover Pack" )
	void K2_OnPowerConnectionUpdated();
	UFUNCTION( BlueprintImplementableEvent, Category = "Hover Pack" )
	void K2_OnRangeWarningToggle();

	/** The vertical speed while hovering, and the greatest horizontal one. */
	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mHoverSpeed = 800.f;

	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mHoverAccelerationSpeed = 2000.f;

	/** The factor on both while sprinting. */
	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mHoverSprintMultiplier = 2.f;

	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mHoverFriction = 0.99f;

	/** The seconds for which jump must be held during a fall. */
	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mJumpKeyHoldActivationTime = 0.3f;

	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mFallSpeedLimitWhenPowered = 300.f;

	/** The range of a connection. */
	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mPowerConnectionSearchRadius = 3000.f;

	/** The seconds between two searches. */
	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mPowerConnectionSearchTickRate = 0.1f;

	/** The seconds for which the connection of a building is kept out of range. */
	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mPowerConnectionDisconnectionTime = 0.5f;

	/** The power level after hovering, and what a slow fall uses in a second. */
	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mPowerCapacity = 3.f;

	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mPowerDrainRate = 0.5f;

	/** In megawatts. */
	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mPowerConsumption = 0.f;

	/** The normalized distance from which the range warning is shown to a wearer who moves away. */
	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mRangeWarningNormalizedDistanceThreshold = 0.75f;

	/** The seconds within which a second press of crouch ends hovering. */
	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mCrouchHoverCancelTime = 0.3f;

	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mCharacterUseDistanceWhenActive = 0.f;

	/** The noise while the pack is active, and the seconds between two of them. */
	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	TSubclassOf<UKRNoise> mActiveNoise;

	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mActiveNoiseFrequency = 0.2f;

private:
	UFUNCTION( Server, Reliable, WithValidation )
	void PlayerStopHover_Server();
	// The server calls these notifies too.
	UFUNCTION()
	void OnRep_CurrentHoverMode( EHoverPackMode previousHoverMode );
	UFUNCTION()
	void OnRep_HasConnection();
	UFUNCTION()
	void OnRep_DisplayRangeWarning();
	UFUNCTION()
	void OnRep_CurrentConnectionLocation();

	void Input_Crouch( const FInputActionValue& actionValue );
	float GetSprintFactor( bool isSprinting ) const { return isSprinting ? mHoverSprintMultiplier : 1.f; }
	UKRCharacterMovementComponent* GetWearerMovement() const;
	/** Returns whether the wearer has held jump long enough since his last jump. */
	bool IsJumpHeldLongEnough( const UKRCharacterMovementComponent& movement ) const;
	void StopHovering();
	void UpdateHovering( float deltaSeconds );

	bool IsPowered( const UKRPowerConnectionComponent* connection ) const;
	bool IsInRange( const FVector& location ) const;
	FVector GetClosestPointOfTrack( const AKRBuildableRailroadTrack& track ) const;
	/** Releases a connection that has lost its power or its range. */
	void ReleaseLostConnection( float deltaSeconds );
	void UpdatePowerConnection( float deltaSeconds );
	void UpdateRangeWarning();
	void SetHasConnection( bool hasConnection );
	void SetDisplayRangeWarning( bool display );
	void UpdateActiveNoise();
	void MakeActiveNoise();

	UPROPERTY( Replicated )
	float mCurrentPowerLevel = 0.f;

	UPROPERTY( ReplicatedUsing=OnRep_DisplayRangeWarning )
	bool mDisplayRangeWarning = false;

	UPROPERTY( ReplicatedUsing=OnRep_CurrentHoverMode )
	EHoverPackMode mCurrentHoverMode = EHoverPackMode::HPM_Inactive;

	/** The connection that feeds the pack: that of a building, or the third rail of mCurrentRailroadTrack. */
	UPROPERTY( Transient )
	TObjectPtr<UKRPowerConnectionComponent> mCurrentPowerConnection;

	UPROPERTY( ReplicatedUsing=OnRep_HasConnection )
	bool mHasConnection = false;

	/** Set from the start of hovering until the wearer ends it or stands on something. */
	UPROPERTY( SaveGame )
	bool mShouldAutomaticallyHoverWhenConnected = false;

	/** The location of the connection or, on a track, the nearest point at the time of connecting. */
	UPROPERTY( ReplicatedUsing=OnRep_CurrentConnectionLocation )
	FVector mCurrentConnectionLocation = FVector::ZeroVector;

	UPROPERTY( Replicated )
	TObjectPtr<AKRBuildableRailroadTrack> mCurrentRailroadTrack;

	UPROPERTY( VisibleAnywhere, Category = "Hover Pack" )
	TObjectPtr<UKRPowerInfoComponent> mPowerInfo;

	UPROPERTY( VisibleAnywhere, Category = "Hover Pack" )
	TObjectPtr<UKRPowerConnectionComponent> mPowerConnection;

	/** The seconds until the next search, those spent out of range, and those in which a second press of crouch counts. */
	float mPowerConnectionSearchTimer = 0.f;
	float mPowerConnectionDisconnectionTimer = 0.f;
	float mCrouchHoverCancelTimer = 0.f;
	FTimerHandle mActiveNoiseTimerHandle;
};
