/*
 * Runs the animation instance of a skeletal mesh component and keeps one physics body per body
 * setup of its physics asset. Registering creates the instance and switches the tick on;
 * unregistering destroys it and switches the tick off. A tick first advances the single animation,
 * then updates the instance as far as pause and visibility allow. Bodies holds pointers into
 * BoneBodies, so UpdateBoneBodies refills both together whenever the physics state or the mesh
 * changes.
 */
#include "Components/SkeletalMeshComponent.h"

#include "Engine/SkeletalMesh.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(SkeletalMeshComponent)

USkeletalMeshComponent::USkeletalMeshComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	PrimaryComponentTick.bCanEverTick = true;
	PrimaryComponentTick.bStartWithTickEnabled = false;
}

// ---------------------------------------------------------------------------------------------------------------------
// Animation

void USkeletalMeshComponent::OnRegister()
{
	Super::OnRegister();
	CreateAnimInstance();
}

void USkeletalMeshComponent::OnUnregister()
{
	DestroyAnimInstance();
	Super::OnUnregister();
}

void USkeletalMeshComponent::BeginPlay()
{
	Super::BeginPlay();
	// An instance made before play starts is told here; one made later is told by
	// CreateAnimInstance, which checks HasBegunPlay.
	if (AnimScriptInstance)
	{
		AnimScriptInstance->NativeBeginPlay();
	}
}

void USkeletalMeshComponent::SetAnimInstanceClass(UClass* NewClass)
{
	if (NewClass != AnimClass)
	{
		AnimClass = NewClass;
		if (IsRegistered())
		{
			// The old instance must go first, because CreateAnimInstance returns early while one
			// exists. Without registration the class is just stored, and OnRegister makes the
			// instance.
			DestroyAnimInstance();
			CreateAnimInstance();
		}
	}
}

void USkeletalMeshComponent::PlayAnimation(UAnimationAsset* NewAnimToPlay, bool bLooping)
{
	AnimationMode = EAnimationMode::AnimationSingleNode;
	AnimToPlay = NewAnimToPlay;
	bLoopSingleAnimation = bLooping;
	SinglePosition = 0.f;
}

void USkeletalMeshComponent::AdvanceSingleAnimation(float DeltaTime)
{
	const UAnimSequenceBase* const Animation = Cast<UAnimSequenceBase>(AnimToPlay);
	const float Length = Animation ? Animation->GetPlayLength() : 0.f;
	// A missing asset, one that isn't a sequence, or one of zero length leaves the position alone;
	// this also keeps a zero divisor out of Fmod.
	if (Length > 0.f)
	{
		SinglePosition += DeltaTime * SinglePlayRate * Animation->RateScale;
		// With a length of 2, moving from 1.9 by 0.3 gives 2.2, which wraps to 0.2 when looping
		// and otherwise stops at 2.
		SinglePosition = bLoopSingleAnimation ? FMath::Fmod(SinglePosition, Length) : FMath::Min(SinglePosition, Length);
	}
}

void USkeletalMeshComponent::CreateAnimInstance()
{
	if (!AnimClass || AnimScriptInstance)
	{
		return;
	}
	UAnimInstance* const Instance = NewObject<UAnimInstance>(this, AnimClass);
	// Stored before InitializeAnimation, so that code run from there already finds the instance,
	// and a nested call to this method returns early.
	AnimScriptInstance = Instance;
	SetComponentTickEnabled(true);
	Instance->InitializeAnimation();
	if (HasBegunPlay())
	{
		Instance->NativeBeginPlay();
	}
}

void USkeletalMeshComponent::DestroyAnimInstance()
{
	if (UAnimInstance* const Instance = AnimScriptInstance)
	{
		// Cleared before UninitializeAnimation, so that a nested call finds nothing left to
		// destroy; the local pointer still reaches the instance.
		AnimScriptInstance = nullptr;
		SetComponentTickEnabled(false);
		Instance->UninitializeAnimation();
	}
}

void USkeletalMeshComponent::TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction)
{
	Super::TickComponent(DeltaTime, TickType, ThisTickFunction);
	if (AnimationMode == EAnimationMode::AnimationSingleNode && !bPauseAnims)
	{
		// Depends neither on visibility nor on an animation instance, so the position keeps its
		// pace off screen.
		AdvanceSingleAnimation(DeltaTime);
	}
	if (!AnimScriptInstance || bPauseAnims)
	{
		return;
	}
	// The comparison relies on the order of the enumeration: AlwaysTickPose and the values before
	// it update in full even off screen. The later ones need a recent render, and without it get
	// montages only or nothing.
	if (VisibilityBasedAnimTickOption <= EVisibilityBasedAnimTickOption::AlwaysTickPose || WasRecentlyRendered())
	{
		AnimScriptInstance->UpdateAnimation(DeltaTime, false);
	}
	else if (VisibilityBasedAnimTickOption == EVisibilityBasedAnimTickOption::OnlyTickMontagesWhenNotRendered)
	{
		AnimScriptInstance->UpdateMontage(DeltaTime);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Bodies

void USkeletalMeshComponent::OnCreatePhysicsState()
{
	Super::OnCreatePhysicsState();
	UpdateBoneBodies();
}

void USkeletalMeshComponent::OnDestroyPhysicsState()
{
	Super::OnDestroyPhysicsState();
	UpdateBoneBodies();
}

void USkeletalMeshComponent::SetSkeletalMesh(USkeletalMesh* NewMesh, bool bReinitPose)
{
	if (NewMesh != GetSkeletalMeshAsset())
	{
		Super::SetSkeletalMesh(NewMesh, bReinitPose);
		UpdateBoneBodies();
	}
}

void USkeletalMeshComponent::UpdateBoneBodies()
{
	Bodies.Reset();
	BoneBodies.Reset();
	const UPhysicsAsset* const Asset = IsPhysicsStateCreated() && GetSkeletalMeshAsset() ? GetSkeletalMeshAsset()->GetPhysicsAsset() : nullptr;
	if (!Asset)
	{
		return;
	}
	for (const USkeletalBodySetup* Setup : Asset->SkeletalBodySetups)
	{
		if (Setup)
		{
			// Starts as a copy of the component's own body settings, so a rebuild discards what
			// SetAllBodiesBelowSimulatePhysics set on single bones.
			FBodyInstance& BoneBody = BoneBodies.Add_GetRef(BodyInstance);
			BoneBody.InstanceBoneName = Setup->BoneName;
		}
	}
	// Needs its own loop: adding to BoneBodies can move its elements, which would leave pointers
	// taken during the first loop dangling.
	for (FBodyInstance& BoneBody : BoneBodies)
	{
		Bodies.Add(&BoneBody);
	}
}

FBodyInstance* USkeletalMeshComponent::GetBodyInstance(FName BoneName, bool bGetWelded, int32 Index) const
{
	// None matches the first body, whichever bone it belongs to.
	FBodyInstance* const* Found = Bodies.FindByPredicate(
		[BoneName](const FBodyInstance* Each) { return BoneName.IsNone() || Each->InstanceBoneName == BoneName; });
	return Found ? *Found : nullptr;
}

void USkeletalMeshComponent::SetAllBodiesBelowSimulatePhysics(const FName& InBoneName, bool bNewSimulate, bool bIncludeSelf)
{
	for (FBodyInstance* const Body : Bodies)
	{
		// The named bone itself follows bIncludeSelf, the others must descend from it. For a chain
		// pelvis, spine, head and the name spine, head changes, spine changes only with
		// bIncludeSelf, and pelvis stays as it is.
		if (Body->InstanceBoneName == InBoneName ? bIncludeSelf : BoneIsChildOf(Body->InstanceBoneName, InBoneName))
		{
			Body->bSimulatePhysics = bNewSimulate;
		}
	}
}

void USkeletalMeshComponent::SetSimulatePhysics(bool bSimulate)
{
	BodyInstance.bSimulatePhysics = bSimulate;
	UpdateSimulation();
}
