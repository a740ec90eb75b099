#pragma once

#include "GameFramework/Volume.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRAmbientVolume.generated.h"

class UAkComponent;
class UKRAmbientSettings;

/**
 * A region with its own ambient sounds. AKRAudioVolumeSubsystem tells it where the listener is, and moves its emitter.
 *
 * While the volume is not significant, its emitter is off, and it keeps what it knows of the listener.
 */
UCLASS( Config = Engine )
class TESSELLARIS_API AKRAmbientVolume : public AVolume, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRAmbientVolume();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void PostRegisterAllComponents() override;
	void PostUnregisterAllComponents() override;

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	void GainedSignificance_Native() override;
	void LostSignificance_Native() override;
	float GetSignificanceRange() override;

	/** Returns the default object of the volume's settings class, or null without one. */
	const UKRAmbientSettings* GetAmbientSettings() const;

	/** Returns how far from the shape the listener is close: as far as the outer enter event is heard, and some more. 0 without that event. */
	float GetCloseDistance() const;

	// These post an event when the value changes.
	void SetCameraIsClose( bool isClose );
	void SetCameraIsInside( bool isInside );

	bool IsSignificant() const { return mIsSignificant; }
	UAkComponent* GetAudioComponent() const { return mAudioComponent; }

protected:
	UPROPERTY( EditAnywhere, Category = "Audio" )
	TSubclassOf<UKRAmbientSettings> mAmbientSettings;

	/** It is registered only while the volume is significant. */
	UPROPERTY( VisibleAnywhere, Category = "Audio" )
	TObjectPtr<UAkComponent> mAudioComponent;

	/** How much farther than the outer enter event is heard the listener is close, in cm. */
	UPROPERTY( EditAnywhere, Category = "Audio" )
	float mAdditionalAttenuationDistance = 300.f;

	/** The distance from the bounds of the shape within which the volume is significant. The outer enter event replaces it. */
	UPROPERTY( EditAnywhere, Category = "Significance" )
	float mSignificanceRange = 25000.f;

private:
	// The volume is in the list of the world settings while its components are registered.
	void AddVolume();
	void RemoveVolume();

	FBoxSphereBounds mCachedBounds = FBoxSphereBounds( ForceInit );
	bool mIsCameraClose = false;
	bool mIsCameraInside = false;
	bool mIsSignificant = false;
};
