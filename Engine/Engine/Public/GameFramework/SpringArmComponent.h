#pragma once

#include "Components/SceneComponent.h"
#include "SpringArmComponent.generated.h"

/** A camera boom. It holds its children at a distance behind itself, and pulls them in when something is in the way. */
UCLASS(ClassGroup=Camera, meta=(BlueprintSpawnableComponent))
class ENGINE_API USpringArmComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	USpringArmComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	/** The name of the socket at the end of the arm. */
	static const FName SocketName;

	/** The length of the arm while nothing is in the way. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Camera)
	float TargetArmLength = 300.f;

	/** An offset of the end of the arm, which turns with the arm. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Camera)
	FVector SocketOffset = FVector::ZeroVector;

	/** An offset of the start of the arm, in world space. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Camera)
	FVector TargetOffset = FVector::ZeroVector;

	/** Sweeps a sphere of the radius ProbeSize along the arm, and ends the arm where it hits. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=CameraCollision)
	bool bDoCollisionTest = true;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=CameraCollision)
	float ProbeSize = 12.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=CameraCollision)
	TEnumAsByte<ECollisionChannel> ProbeChannel = ECC_Camera;

	/** Points the arm where the owning pawn looks, instead of along the component. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=CameraSettings)
	bool bUsePawnControlRotation = false;

	/** An angle that is not inherited is taken from the relative rotation. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=CameraSettings)
	bool bInheritPitch = true;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=CameraSettings)
	bool bInheritYaw = true;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=CameraSettings)
	bool bInheritRoll = true;

	/** Lets the start of the arm trail behind the component. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Lag)
	bool bEnableCameraLag = false;

	/** Whether the camera lags behind the arm's rotation. It is only stored. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Lag)
	bool bEnableCameraRotationLag = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Lag)
	float CameraLagSpeed = 10.f;

	/** The furthest that the arm trails behind; 0 for no limit. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Lag)
	float CameraLagMaxDistance = 0.f;

	/** Returns the world rotation of the arm. */
	FRotator GetTargetRotation() const;

	virtual void TickComponent(float DeltaTime, ELevelTick TickType, FActorComponentTickFunction* ThisTickFunction) override;
	/** Returns the transform of the end of the arm, for any socket name. */
	virtual FTransform GetSocketTransform(FName InSocketName, ERelativeTransformSpace TransformSpace = RTS_World) const override;

protected:
	virtual void OnRegister() override;

private:
	void UpdateArm(bool bDoTrace, bool bDoLag, float DeltaTime);

	FTransform RelativeEnd;
	FVector LaggedStart = FVector::ZeroVector;
	bool bIsCameraFixed = false;
};
