#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRAmbientSettings.generated.h"

class UAkAudioEvent;
class UAkComponent;
class UAkRtpc;

/**
 * The sounds of ambient volumes. Only the default object of a class is used.
 *
 * The outer volume reaches as far around the shape as the outer enter event can be heard; the inner volume is the shape itself. A volume ignores the
 * outer or the inner one if its enter event is missing. The four functions that return a value may run on worker threads.
 */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRAmbientSettings : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintNativeEvent, Category = "Audio" )
	UAkAudioEvent* GetEnterOuterVolumeEvent() const;
	UFUNCTION( BlueprintNativeEvent, Category = "Audio" )
	UAkAudioEvent* GetEnterInnerVolumeEvent() const;

	/** Returns whether the emitter keeps its rotation while the listener is inside the shape. Otherwise it turns with the listener. */
	UFUNCTION( BlueprintNativeEvent, Category = "Audio" )
	bool ShouldIgnoreListenerRotation() const;

	// These post the events on the emitter of the volume.

	UFUNCTION( BlueprintNativeEvent, Category = "Audio" )
	void OnEnterOuterVolume( UAkComponent* ambientComponent ) const;
	UFUNCTION( BlueprintNativeEvent, Category = "Audio" )
	void OnExitOuterVolume( UAkComponent* ambientComponent ) const;
	UFUNCTION( BlueprintNativeEvent, Category = "Audio" )
	void OnEnterInnerVolume( UAkComponent* ambientComponent ) const;
	UFUNCTION( BlueprintNativeEvent, Category = "Audio" )
	void OnExitInnerVolume( UAkComponent* ambientComponent ) const;

protected:
	/** The parameter that is mCaveRTPCValue while the listener is inside, and 0 otherwise. It changes only together with an inner event. */
	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkRtpc> mCaveRTPC;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	float mCaveRTPCValue = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mOnEnterOuterVolumeEvent;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mOnExitOuterVolumeEvent;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mOnEnterInnerVolumeEvent;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> mOnExitInnerVolumeEvent;

	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	bool mIgnoreListenerRotation = false;

private:
	/** Posts the event, if there is one, after it has given the cave parameter a value. */
	void PostInnerEvent( UAkComponent& ambientComponent, UAkAudioEvent* event, float caveValue ) const;
};
