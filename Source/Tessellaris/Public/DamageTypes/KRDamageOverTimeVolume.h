#pragma once

#include "GameFramework/Volume.h"
#include "Interfaces/Interface_PostProcessVolume.h"
#include "KRDamageOverTimeVolume.generated.h"

class UKRDotComponent;
class UKRSharedPostProcessSettings;

/** A volume that hurts what is inside it over time, and can change the picture of a camera in it. */
UCLASS( config = Engine )
class TESSELLARIS_API AKRDamageOverTimeVolume : public AVolume, public IInterface_PostProcessVolume
{
	GENERATED_BODY()

public:
	AKRDamageOverTimeVolume();

	void PostRegisterAllComponents() override;
	void PostUnregisterAllComponents() override;

	bool EncompassesPoint( FVector point, float sphereRadius = 0.f, float* out_distanceToPoint = nullptr ) override;
	FPostProcessVolumeProperties GetProperties() const override;

	UKRDotComponent* GetDotComponent() const { return mDotComponent; }

protected:
	/** Without settings, the volume is no post-process volume. */
	UPROPERTY( EditAnywhere, Category = "Post Process" )
	TSubclassOf<UKRSharedPostProcessSettings> mPostProcessSettings;

	UPROPERTY( VisibleAnywhere, Category = "Damage Over Time" )
	TObjectPtr<UKRDotComponent> mDotComponent;
};
