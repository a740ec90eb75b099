#pragma once

#include "Curves/RichCurve.h"
#include "Rendering/KRNotifyBase.h"
#include "KRAnimatedNotifyBase.generated.h"

class UAkAudioEvent;
class UParticleSystem;

/** An effect that lasts from its trigger time to its end time, and moves along a path relative to the mesh. */
UCLASS( Abstract, EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRAnimatedNotifyBase : public UKRNotifyBase
{
	GENERATED_BODY()

public:
	bool IsInstantNotify() const override { return false; }

	/** Returns where the effect is at a phase of the animation, relative to the mesh. */
	FTransform GetTransformAtTime( float time ) const;

protected:
	// The path. The curves are read at the phase of the animation, not at the time since the trigger. A curve without keys is 0.

	UPROPERTY()
	FCompressedRichCurve FloatCurvesX;

	UPROPERTY()
	FCompressedRichCurve FloatCurvesY;

	UPROPERTY()
	FCompressedRichCurve FloatCurvesZ;

	UPROPERTY()
	FCompressedRichCurve RotationCurvesRoll;

	UPROPERTY()
	FCompressedRichCurve RotationCurvesYaw;

	UPROPERTY()
	FCompressedRichCurve RotationCurvesPitch;
};

/** Shows a particle effect that is attached to the mesh. */
UCLASS( EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRAnimatedVFXNotify : public UKRAnimatedNotifyBase
{
	GENERATED_BODY()

public:
	void Fire( UKRVertexAnimatedMeshComponent* component, float time, bool flag ) const override;
	void Deactivate( UKRVertexAnimatedMeshComponent* component ) const override;

	UPROPERTY( EditDefaultsOnly, Category = "Notify" )
	TObjectPtr<UParticleSystem> PSSystem;
};

/** Plays a sound. */
UCLASS( EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRAnimatedSFXNotify : public UKRAnimatedNotifyBase
{
	GENERATED_BODY()

public:
	void Fire( UKRVertexAnimatedMeshComponent* component, float time, bool flag ) const override;
	void Deactivate( UKRVertexAnimatedMeshComponent* component ) const override;

	UPROPERTY( EditDefaultsOnly, Category = "Notify" )
	TObjectPtr<UAkAudioEvent> AKEvent;

	/** The parameter of the sound that receives the speed of the animation in percent, at least 1, when the sound starts. */
	UPROPERTY( EditDefaultsOnly, Category = "Notify" )
	FString RTPCName = TEXT( "RTPC_Factory_OverclockRate" );
};
