/*
 * Holds attached children, such as a camera, at the end of an arm behind this component. UpdateArm
 * works out a start that may lag, the rotation and the end of the arm, and pulls the end in when
 * the probe hits something. The result is stored in RelativeEnd, from which GetSocketTransform
 * places the children.
 */
#include "GameFramework/SpringArmComponent.h"

#include "CollisionQueryParams.h"
#include "Engine/World.h"
#include "GameFramework/Pawn.h"

const FName USpringArmComponent::SocketName(TEXT("SpringEndpoint"));

USpringArmComponent::USpringArmComponent(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	PrimaryComponentTick.bCanEverTick = true;
	// Ticking after physics lets the arm follow where its parent ended up in this frame.
	PrimaryComponentTick.TickGroup = TG_PostPhysics;
	bAutoActivate = true;
}

void USpringArmComponent::OnRegister()
{
	Super::OnRegister();
	// With no lag, LaggedStart is set to the true start, so the first tick does not glide in from
	// a stale position.
	UpdateArm(false, false, 0.f);
}

void USpringArmComponent::TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction)
{
	Super::TickComponent(DeltaTime, TickType, ThisTickFunction);
	UpdateArm(bDoCollisionTest, bEnableCameraLag, DeltaTime);
}

FRotator USpringArmComponent::GetTargetRotation() const
{
	const APawn* const Pawn = bUsePawnControlRotation ? GetOwner<APawn>() : nullptr;
	const FRotator Inherited = Pawn ? Pawn->GetViewRotation() : GetComponentRotation();
	// An axis that is not inherited uses the relative angle as if it were a world angle, so the
	// parent's turning does not affect it.
	const FRotator Own = GetRelativeRotation();
	return FRotator(bInheritPitch ? Inherited.Pitch : Own.Pitch, bInheritYaw ? Inherited.Yaw : Own.Yaw, bInheritRoll ? Inherited.Roll : Own.Roll);
}

void USpringArmComponent::UpdateArm(bool bDoTrace, bool bDoLag, float DeltaTime)
{
	const FVector Start = GetComponentLocation() + TargetOffset;
	LaggedStart = bDoLag ? FMath::VInterpTo(LaggedStart, Start, DeltaTime, CameraLagSpeed) : Start;
	// Zero or less means that the lag distance has no cap.
	if (CameraLagMaxDistance > 0.f)
	{
		LaggedStart = Start + (LaggedStart - Start).GetClampedToMaxSize(CameraLagMaxDistance);
	}

	const FQuat Rotation = GetTargetRotation().Quaternion();
	// The arm points backwards: with length 300 and no offsets or rotation, the end is at x = -300
	// from the start. SocketOffset turns with the arm, whereas TargetOffset was added in world
	// axes.
	const FVector End = LaggedStart + Rotation.RotateVector(SocketOffset - FVector(TargetArmLength, 0.0, 0.0));
	FHitResult Hit;
	// The sweep begins at the true start, not the lagged one, and ignores the owner so that the
	// arm does not hit its own actor.
	bIsCameraFixed = bDoTrace && TargetArmLength != 0.f
		&& GetWorld()->SweepSingleByChannel(Hit, Start, End, FQuat::Identity, ProbeChannel, FCollisionShape::MakeSphere(ProbeSize),
			FCollisionQueryParams(SCENE_QUERY_STAT(SpringArm), false, GetOwner()));

	RelativeEnd = FTransform(Rotation, bIsCameraFixed ? Hit.Location : End, GetComponentScale()).GetRelativeTransform(GetComponentTransform());
	UpdateComponentToWorld(); // Moves the children to the new end.
}

FTransform USpringArmComponent::GetSocketTransform(FName InSocketName, ERelativeTransformSpace TransformSpace) const
{
	return RelativeEnd * Super::GetSocketTransform(InSocketName, TransformSpace);
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(SpringArmComponent)
