#pragma once

#include "Railroad/KRRailroadVehicle.h"
#include "KRLocomotive.generated.h"

class AKRLocomotive;
class UKRInteractWidget;
class UKRLocomotiveMovementComponent;
class UKRPowerInfoComponent;
struct FInputActionValue;

DECLARE_MULTICAST_DELEGATE_TwoParams( FOnLocomotiveControllerChanged, AKRLocomotive*, AController* );

UENUM( BlueprintType )
enum class ELocomotiveHeadlightsMode : uint8
{
	LHM_Off,
	LHM_On,
	LHM_Taillights,
};

/** What a locomotive does in a train. Each master drives all other locomotives of its train, which are its slaves. */
UENUM( BlueprintType )
enum class EMultipleUnitControl : uint8
{
	MUC_Disabled UMETA( DisplayName = "Disabled" ),
	MUC_Master UMETA( DisplayName = "Master" ),
	MUC_Slave UMETA( DisplayName = "Slave" ),
};

USTRUCT()
struct TESSELLARIS_API FHeadlightParams
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Headlights" )
	bool ShowBeam = false;

	UPROPERTY( EditAnywhere, Category = "Headlights" )
	FLinearColor Color = FLinearColor( 0.f, 0.f, 0.f, 0.f );

	UPROPERTY( EditAnywhere, Category = "Headlights" )
	float Intensity = 0.f;
};

/** The powered railroad vehicle, which a player can drive. It draws its power from the third rail of its track. */
UCLASS()
class TESSELLARIS_API AKRLocomotive : public AKRRailroadVehicle
{
	GENERATED_BODY()

public:
	static const FName VehicleMovementComponentName;

	/** Broadcast on the server, for the locomotives of all worlds, when a controller takes one over and when it lets go. */
	static FOnLocomotiveControllerChanged OnPossessedBy;
	static FOnLocomotiveControllerChanged OnUnPossessed;

	AKRLocomotive();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Tick( float deltaTime ) override;
	void PossessedBy( AController* newController ) override;
	void UnPossessed() override;
	void PawnClientRestart() override;
	UPawnMovementComponent* GetMovementComponent() const override;
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;

	// AKRRailroadVehicle
	UKRRailroadVehicleMovementComponent* GetRailroadVehicleMovementComponent() const override;
	UKRPowerConnectionComponent* GetSlidingShoe() const override { return mSlidingShoe; }
	void UpdatePower() override;
	bool DriverEnter( AKRCharacterPlayer* driver ) override;
	bool DriverLeave( bool keepDriving = false ) override;
	bool CanLeaveVehicle( AKRCharacterPlayer* character ) override;
	void UpdatePlayerStatus() override;
	void GainedSignificance_Implementation() override;

	UFUNCTION( BlueprintPure, Category = "Locomotive" )
	UKRLocomotiveMovementComponent* GetLocomotiveMovementComponent() const { return mVehicleMovement; }
	UFUNCTION( BlueprintPure, Category = "Locomotive" )
	UKRPowerInfoComponent* GetPowerInfo() const { return mPowerInfo; }
	UFUNCTION( BlueprintPure, Category = "Locomotive" )
	bool HasPower() const { return mHasPower; }
	UFUNCTION( BlueprintPure, Category = "Locomotive" )
	EMultipleUnitControl GetMultipleUnitRole() const;
	/** Returns whether the locomotive listens to its driver. */
	UFUNCTION( BlueprintPure, Category = "Locomotive" )
	bool IsInputEnabled() const;
	UFUNCTION( BlueprintPure, Category = "Locomotive" )
	ELocomotiveHeadlightsMode GetHeadlightMode() const { return mHeadlightMode; }

	/** Makes this locomotive the master of its train. Without force, it fails if there is a master already. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Locomotive" )
	bool SetMultipleUnitControlMaster( bool force );
	/** Server only. */
	UFUNCTION( BlueprintPure, Category = "Locomotive" )
	bool CanSetTrainMultipleUnitMaster() const;
	/** Leaves the train without a master, if this locomotive is it. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Locomotive" )
	void ClearMultipleUnitControlMaster();

	/** Prepares the inputs for a player who takes over: the reverser follows the motion, and the brake is on. */
	void GiveHumanDriverControl();
	/** Applies the headlight mode, which the server works out first. */
	void UpdateHeadlightsMode();

	/** Set the consumption and the regeneration as shares of the locomotive's power range. */
	UFUNCTION( BlueprintCallable, Category = "Locomotive" )
	void SetPowerConsumption( float fraction );
	UFUNCTION( BlueprintCallable, Category = "Locomotive" )
	void SetPowerRegeneration( float fraction );

	/** Opens the menu of the cab, or closes it. */
	void OpenLocomotiveMenu();

	UFUNCTION( BlueprintImplementableEvent, Category = "Locomotive" )
	void HonkShort();
	UFUNCTION( BlueprintImplementableEvent, Category = "Locomotive" )
	void HonkDanger();
	UFUNCTION( BlueprintImplementableEvent, Category = "Locomotive" )
	void OnNameChanged();

protected:
	// AKRDriveablePawn
	void AddInputBindings( UInputComponent* inputComponent ) override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Locomotive" )
	void OnHonkBegin();
	UFUNCTION( BlueprintImplementableEvent, Category = "Locomotive" )
	void OnHonkEnd();
	/** Called in each frame in which the locomotive is significant. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Locomotive" )
	void UpdateVFX();

private:
	UFUNCTION()
	void OnRep_HeadlightMode();
	ELocomotiveHeadlightsMode CalcHeadlightMode() const;
	float CalcConsumption( float fraction ) const;

	void Input_ThrottleAxis_Started( const FInputActionValue& value );
	void Input_ThrottleAxis( const FInputActionValue& value );
	void Input_SteerAxis( const FInputActionValue& value );
	void Input_Handbrake( const FInputActionValue& value );
	void Input_Honk( const FInputActionValue& value );
	void Input_OpenLocomotiveMenu( const FInputActionValue& value );

protected:
	/** In megawatts. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	FFloatInterval mPowerConsumption = FFloatInterval( 0.f, 15.f );

	/** Joins the third rail. */
	UPROPERTY( VisibleAnywhere, Category = "Power" )
	TObjectPtr<UKRPowerConnectionComponent> mSlidingShoe;

	UPROPERTY( VisibleAnywhere, Category = "Power" )
	TObjectPtr<UKRPowerInfoComponent> mPowerInfo;

	UPROPERTY( Replicated, Transient )
	bool mHasPower = false;

	UPROPERTY( VisibleAnywhere, Category = "Vehicle" )
	TObjectPtr<UKRLocomotiveMovementComponent> mVehicleMovement;

	bool mLastHornInput = false;

	UPROPERTY( ReplicatedUsing=OnRep_HeadlightMode, Transient )
	ELocomotiveHeadlightsMode mHeadlightMode = ELocomotiveHeadlightsMode::LHM_Off;

	/** The lights of each mode. */
	UPROPERTY( EditDefaultsOnly, Category = "Headlights" )
	FHeadlightParams mHeadlightModes[ 3 ];

	UPROPERTY( EditDefaultsOnly, Category = "Locomotive" )
	TSoftClassPtr<UKRInteractWidget> mLocomotiveMenuWidgetClass;
};
