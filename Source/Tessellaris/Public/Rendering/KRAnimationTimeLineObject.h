#pragma once

#include "Curves/RichCurve.h"
#include "Math/Transform.h"
#include "UObject/Object.h"
#include "KRAnimationTimeLineObject.generated.h"

class UAkAudioEvent;
class UKRColoredVTXAnimMesh;
class UParticleSystem;

/**
 * An effect on the timeline of a coloured vertex-animated mesh. Its times are seconds into the animation sequence.
 *
 * All meshes that play the sequence share the entry, so it never changes during play. What it has created for a mesh is recorded in that mesh, under the
 * entry's name. Two entries of one mesh therefore need different names.
 */
UCLASS( Abstract, EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRAnimationTimeLineEntryBase : public UObject
{
	GENERATED_BODY()

public:
	/** Returns whether the entry fires once at its trigger time. Any other entry lasts until its end time, and fires in each update. */
	virtual bool IsInstantNotify() const { return true; }
	/** Creates or moves the effect for a mesh, at a time of its sequence. The flag has no meaning yet. */
	virtual void Fire( UKRColoredVTXAnimMesh* Mesh, float Time, bool bFlag ) const {}
	/** Ends the effect for a mesh. Called in each update in which the effect does not last, whether it has begun or not. */
	virtual void Deactivate( UKRColoredVTXAnimMesh* Mesh ) const {}

	/** Fires an entry if that is due at this time, DeltaTime after the last update, and if the distance of the view is within its limits. */
	static void TryFireNotify(
		const float& Distance, const float& Time, const float& DeltaTime, UKRColoredVTXAnimMesh* Mesh, const UKRAnimationTimeLineEntryBase* Entry, bool bFlag );

	/** The distance from which on the effect plays. */
	UPROPERTY( EditAnywhere, Category = "Timeline" )
	float MinimumDistance = 0.f;

	/** The distance below which the effect plays; 0 for any distance, whatever the minimum is. */
	UPROPERTY( EditAnywhere, Category = "Timeline" )
	float MaximumDistance = 0.f;

	UPROPERTY( EditAnywhere, Category = "Timeline" )
	float NotifyTriggerTime = 0.f;

	/** When an entry that is not instant ends. */
	UPROPERTY( EditAnywhere, Category = "Timeline" )
	float EndTime = 0.f;

	/** A label for authors. */
	UPROPERTY( EditAnywhere, Category = "Timeline" )
	FName DebugName;

	/** A disabled entry is neither fired nor deactivated. */
	UPROPERTY( EditAnywhere, Category = "Timeline" )
	bool bEnabled = true;
};

/** The effects of one animation sequence. */
UCLASS( EditInlineNew )
class TESSELLARIS_API UKRAnimationTimeLineObject : public UObject
{
	GENERATED_BODY()

public:
	// The name and the number of frames of the sequence, for authors.

	UPROPERTY( EditAnywhere, Category = "Timeline" )
	FName mSequenceName;

	UPROPERTY( EditAnywhere, Category = "Timeline" )
	int32 mNumFrames = 0;

	UPROPERTY( EditAnywhere, Instanced, Category = "Timeline" )
	TArray<TObjectPtr<UKRAnimationTimeLineEntryBase>> mTimelineData;
};

/** Posts a sound at a place that is relative to the mesh. */
UCLASS()
class TESSELLARIS_API UKRAnimationTimeLineSFXEntry : public UKRAnimationTimeLineEntryBase
{
	GENERATED_BODY()

public:
	void Fire( UKRColoredVTXAnimMesh* Mesh, float Time, bool bFlag ) const override;

	UPROPERTY( EditAnywhere, Category = "Timeline" )
	TObjectPtr<UAkAudioEvent> AudioEvent;

	UPROPERTY( EditAnywhere, Category = "Timeline" )
	FTransform LocalTransform;
};

/** Plays a particle effect once, attached to the mesh. */
UCLASS()
class TESSELLARIS_API UKRAnimationTimeLineVFXEntry : public UKRAnimationTimeLineEntryBase
{
	GENERATED_BODY()

public:
	void Fire( UKRColoredVTXAnimMesh* Mesh, float Time, bool bFlag ) const override;

	UPROPERTY( EditAnywhere, Category = "Timeline" )
	TObjectPtr<UParticleSystem> PSSystem;

	UPROPERTY( EditAnywhere, Category = "Timeline" )
	FTransform LocalTransform;
};

/** An entry that lasts from its trigger time to its end time, and follows a path relative to the mesh. */
UCLASS()
class TESSELLARIS_API UKRAnimationTimeLineAnimatedEntry : public UKRAnimationTimeLineEntryBase
{
	GENERATED_BODY()

public:
	bool IsInstantNotify() const override { return false; }

	/** Returns the place on the path at a time of the sequence, relative to the mesh. */
	FTransform GetTransformAtTime( float Time ) const;
	/** Sets the place on the path at a time of the sequence. */
	void SetCurveInfoAtTime( float Time, FVector Location, FRotator Rotation );
	/** Removes the keys without which the path hardly changes. */
	void ResampleCurve();

protected:
	// The path. A curve without keys is 0. The pitch is kept in the roll curve and the roll in the pitch curve, as in all timelines that exist.

	UPROPERTY( EditAnywhere, Category = "Timeline" )
	FRichCurve FloatCurvesX;

	UPROPERTY( EditAnywhere, Category = "Timeline" )
	FRichCurve FloatCurvesY;

	UPROPERTY( EditAnywhere, Category = "Timeline" )
	FRichCurve FloatCurvesZ;

	UPROPERTY( EditAnywhere, Category = "Timeline" )
	FRichCurve RotationCurvesRoll;

	UPROPERTY( EditAnywhere, Category = "Timeline" )
	FRichCurve RotationCurvesYaw;

	UPROPERTY( EditAnywhere, Category = "Timeline" )
	FRichCurve RotationCurvesPitch;
};

/** Moves a particle effect along the path. */
UCLASS()
class TESSELLARIS_API UKRAnimationTimeLineAnimatedVFXEntry : public UKRAnimationTimeLineAnimatedEntry
{
	GENERATED_BODY()

public:
	void Fire( UKRColoredVTXAnimMesh* Mesh, float Time, bool bFlag ) const override;
	void Deactivate( UKRColoredVTXAnimMesh* Mesh ) const override;

	UPROPERTY( EditAnywhere, Category = "Timeline" )
	TObjectPtr<UParticleSystem> PSSystem;
};
