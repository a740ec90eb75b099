#pragma once

#include "Components/SceneComponent.h"
#include "KRTrainSoundComponent.generated.h"

class AKRTrain;
class UAkComponent;

/**
 * Plays the sounds of one train while it is significant: the train registers the component then, and unregisters it afterwards.
 *
 * It places three emitters along the train, hands them what the train does, and raises the events below, in which content starts and stops the sounds.
 */
UCLASS( Abstract )
class TESSELLARIS_API UKRTrainSoundComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	UKRTrainSoundComponent();

	void OnRegister() override;
	void OnUnregister() override;
	void TickComponent( float deltaTime, ELevelTick tickType, FActorComponentTickFunction* thisTickFunction ) override;

	/** Called when the train becomes significant. Starts the sounds of a moving or of a standing train. */
	UFUNCTION( BlueprintNativeEvent, Category = "Sound" )
	void RestartSounds();
	/** Called when the train is no longer significant. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Sound" )
	void StopAllSounds();

	// The emitters exist while the component is registered. Each sounds from many places at once.

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Sound" )
	TObjectPtr<UAkComponent> mWheelsetsAkComponent;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Sound" )
	TObjectPtr<UAkComponent> mEnginesAkComponent;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Sound" )
	TObjectPtr<UAkComponent> mAllVehicleCentersAkComponent;

	// What the train does, smoothed: its speed in centimetres per second, and the shares of its forces.

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Sound" )
	float mSpeed = 0.f;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Sound" )
	float mTractionPct = 0.f;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Sound" )
	float mAirBrakingPct = 0.f;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Sound" )
	float mDynamicBrakePct = 0.f;

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Sound" )
	void StartIdleSounds();
	UFUNCTION( BlueprintImplementableEvent, Category = "Sound" )
	void OnStartedMoving();
	UFUNCTION( BlueprintImplementableEvent, Category = "Sound" )
	void OnStoppedMoving();
	UFUNCTION( BlueprintImplementableEvent, Category = "Sound" )
	void OnAirBrakesApplied();
	UFUNCTION( BlueprintImplementableEvent, Category = "Sound" )
	void OnAirBrakesReleased();
	UFUNCTION( BlueprintImplementableEvent, Category = "Sound" )
	void OnDynamicBrakesApplied();
	UFUNCTION( BlueprintImplementableEvent, Category = "Sound" )
	void OnDynamicBrakesReleased();
	UFUNCTION( BlueprintImplementableEvent, Category = "Sound" )
	void OnThrottleApplied();
	UFUNCTION( BlueprintImplementableEvent, Category = "Sound" )
	void OnThrottleReleased();

private:
	UAkComponent* CreateEmitter( const TCHAR* name );
	void UpdateAudioPositions();
	void UpdateRTPCs();
	void UpdateTriggers();

	UPROPERTY( Transient )
	TObjectPtr<AKRTrain> mTrainOwner;

	// What the last events have said.
	bool mReportedMoving = false;
	bool mReportedAirBrakes = false;
	bool mReportedDynamicBrakes = false;
	bool mReportedThrottle = false;
};
