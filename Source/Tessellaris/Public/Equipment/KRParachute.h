#pragma once

#include "Equipment/KREquipment.h"
#include "KRParachute.generated.h"

class UKRCharacterMovementComponent;
class UKRParachuteSettings;

/** Back equipment that slows a fast fall. The wearer's machine opens it at once, and folds it again if the server refuses. */
UCLASS()
class TESSELLARIS_API AKRParachute : public AKREquipment
{
	GENERATED_BODY()

public:
	AKRParachute() { mEquipmentSlot = EEquipmentSlot::ES_BACK; }

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Tick( float deltaSeconds ) override;
	void UnEquip() override;
	float GetCharacterUseDistanceOverride() const override { return mIsDeployed ? mUseDistanceOverride : 0.f; }

	UFUNCTION( BlueprintPure, Category = "Parachute" )
	bool IsDeployed() const { return mIsDeployed; }
	/** Opens the parachute, if the wearer falls. */
	UFUNCTION( BlueprintCallable, Category = "Parachute" )
	void Deploy();
	/** Folds the parachute. */
	UFUNCTION( BlueprintCallable, Category = "Parachute" )
	void StopDeploy();

	/** If it is null, the settings of the movement component are used. */
	UPROPERTY( EditDefaultsOnly, Category = "Parachute" )
	TObjectPtr<UKRParachuteSettings> mParachuteSettings;

protected:
	void AddEquipmentActionBindings() override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Parachute" )
	void OnDeployed();
	UFUNCTION( BlueprintImplementableEvent, Category = "Parachute" )
	void OnDeployStop();

	/** The reach for using objects while the parachute is open. */
	UPROPERTY( EditDefaultsOnly, Category = "Parachute" )
	float mUseDistanceOverride = 2000.f;

private:
	UFUNCTION( Server, Reliable )
	void Server_Deploy();
	UFUNCTION( Server, Reliable )
	void Server_StopDeploy();
	UFUNCTION( Client, Reliable )
	void Client_NotifyDeployFailed();
	UFUNCTION()
	void OnRep_IsDeployed();

	void Input_Deploy( const FInputActionValue& actionValue );
	void Input_UnDeploy( const FInputActionValue& actionValue );
	/** Returns whether the last opening or folding was long enough ago for another one. */
	bool HasSettled() const;
	UKRCharacterMovementComponent* GetWearerMovement() const;
	const UKRParachuteSettings* GetSettingsInUse() const;

	/** These act on this machine only. The first returns false unless the wearer falls with a folded parachute. */
	bool AttemptDeployLocal();
	void StopDeployLocal();
	void Authority_SetDeployed( bool isDeployed );

	UPROPERTY( ReplicatedUsing=OnRep_IsDeployed )
	bool mIsDeployed = false;

	/** The world time at which the parachute was last told to open or to fold. */
	float mLastDeployToggleTime = 0.f;
};
