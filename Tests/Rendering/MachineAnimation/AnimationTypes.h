/*
 * Gives the animation tests a mesh whose state update they can call directly, and effects that
 * count their calls instead of showing anything. A test sets the trigger times and the kind of
 * effect, lets the animation run and then reads the counters. The notifies and the timeline entry
 * are called through const methods, so what they record is mutable.
 */
#pragma once

#include "Animation/AnimNotifies/AnimNotifyState.h"
#include "Rendering/KRAnimationTimeLineObject.h"
#include "Rendering/KRNotifyBase.h"
#include "Rendering/KRVertexAnimatedMeshComponent.h"
#include "AnimationTypes.generated.h"

/** Lets a test ask for states that no building reports. */
UCLASS()
class UTestAnimatedMesh : public UKRVertexAnimatedMeshComponent
{
	GENERATED_BODY()

public:
	using UKRVertexAnimatedMeshComponent::OnUpdateState;
};

/** Records what happens to it. */
UCLASS()
class URecordingNotify : public UKRNotifyBase
{
	GENERATED_BODY()

public:
	virtual bool IsInstantNotify() const override { return bIsInstant; }
	virtual void Fire(UKRVertexAnimatedMeshComponent* Component, float Time, bool bFlag) const override { ++NumFired; }
	virtual void Deactivate(UKRVertexAnimatedMeshComponent* Component) const override { ++NumDeactivated; }

	/* Tests clear this for an effect that lasts over a stretch of time. */
	bool bIsInstant = true;
	mutable int32 NumFired = 0;
	mutable int32 NumDeactivated = 0;
};

/** Records what happens to it. */
UCLASS()
class URecordingTimelineEntry : public UKRAnimationTimeLineEntryBase
{
	GENERATED_BODY()

public:
	virtual bool IsInstantNotify() const override { return bIsInstant; }
	virtual void Fire(UKRColoredVTXAnimMesh* Mesh, float Time, bool bFlag) const override
	{
		++NumFired;
		bIsOn = true;
	}
	virtual void Deactivate(UKRColoredVTXAnimMesh* Mesh) const override { bIsOn = false; }

	bool bIsInstant = true;
	mutable int32 NumFired = 0;
	/* Holds the result of the latest call, on after Fire and off after Deactivate, whereas
	   NumFired keeps growing. */
	mutable bool bIsOn = false;
};

/** Counts how many meshes are in its stretch. */
UCLASS()
class UCountingNotifyState : public UAnimNotifyState
{
	GENERATED_BODY()

public:
	virtual void NotifyBegin(
		USkeletalMeshComponent* MeshComp, UAnimSequenceBase* Animation, float TotalDuration, const FAnimNotifyEventReference& EventReference) override
	{
		++NumBegun;
	}
	virtual void NotifyEnd(USkeletalMeshComponent* MeshComp, UAnimSequenceBase* Animation, const FAnimNotifyEventReference& EventReference) override
	{
		++NumEnded;
	}

	/* The meshes now inside are NumBegun - NumEnded: three begun and one ended leave two. */
	int32 NumBegun = 0;
	int32 NumEnded = 0;
};
