#pragma once

#include "KRSubsystem.h"
#include "Templates/SharedPointer.h"
#include "KRVoiceChatAudioMeterSubsystem.generated.h"

class AudioMeterImpl;
class UAkRtpc;

/**
 * Measures how loud the programs for voice chat are, so that the game's own sounds can step back.
 *
 * It measures only in a subclass that lets it tick, and while the console variable KRAudio.AudioMeter.ProcessSelector is not 0.
 */
UCLASS( Config = Game )
class TESSELLARIS_API AKRVoiceChatAudioMeterSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	AKRVoiceChatAudioMeterSubsystem();

	static AKRVoiceChatAudioMeterSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRVoiceChatAudioMeterSubsystem* Get( const UObject* worldContext );

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaSeconds ) override;

	/** Takes a peak from 0 to 1 and, if its level differs from the last one, passes the level on. */
	void ConvertPeakToRTPC( float peak, float deltaSeconds );
	/** Takes a level from -100 for silence to 0 and, if it differs from the last one, passes it on. */
	void SetRTPC( float value );

protected:
	/** Receives the level. */
	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkRtpc> mAudioMeterPeakRtpc;

	/** Receives -100 in silence and 0 otherwise. */
	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TObjectPtr<UAkRtpc> mAudioMeterRtpc;

	/** The running measurement shares it, so it outlives the subsystem if need be. */
	TSharedPtr<AudioMeterImpl> mAudioMeter;

private:
	void SendLevel() const;

	float mLastRTPCValue = -100.f;
	float mLastPeak = 0.f;
	/** False while a measurement runs. */
	bool mCanStartMetering = true;
};
