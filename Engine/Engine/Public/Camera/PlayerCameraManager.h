#pragma once

#include "Camera/CameraTypes.h"
#include "GameFramework/Actor.h"
#include "PlayerCameraManager.generated.h"

class UCameraModifier;

/**
 * Determines a player's point of view. It also exists on the server, which needs to know what a player looks at.
 *
 * A local player looks through the camera of the view target. A client reports that view to the server, where the camera of a remote
 * player's pawn means nothing: without a plausible report, the server takes the pawn's eyes.
 */
UCLASS(notplaceable, transient, BlueprintType, Blueprintable)
class ENGINE_API APlayerCameraManager : public AActor
{
	GENERATED_BODY()

public:
	APlayerCameraManager(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(Transient)
	TObjectPtr<APlayerController> PCOwner;

	/** The horizontal field of view of a view target that has no camera, in degrees. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=PlayerCameraManager)
	float DefaultFOV = 90.f;

	/** Whether the client decides about the view. Here it always does, within MaxClientCameraDistance. */
	UPROPERTY(EditAnywhere, Category=PlayerCameraManager)
	bool bUseClientSideCameraUpdates = true;

	/** The server believes a reported camera location only within this distance of the view target. */
	UPROPERTY(EditAnywhere, Category=PlayerCameraManager)
	float MaxClientCameraDistance = 600.f;

	virtual void InitializeFor(APlayerController* PC) { PCOwner = PC; }
	APlayerController* GetOwningPlayerController() const { return PCOwner; }

	virtual void GetCameraViewPoint(FVector& OutCamLoc, FRotator& OutCamRot) const;
	virtual FVector GetCameraLocation() const { return ComputeView().Location; }
	virtual FRotator GetCameraRotation() const { return ComputeView().Rotation; }
	virtual float GetFOVAngle() const { return ComputeView().FOV; }
	/** Views are computed when they are asked for and never blend, so filling the cache only discards a client's outdated report. */
	FMinimalViewInfo GetCameraCacheView() const { return ComputeView(); }
	void FillCameraCache(const FMinimalViewInfo& NewInfo) { ForgetClientView(); }

	/** On a client, reports the view to the server if it has changed. */
	virtual void UpdateCamera(float DeltaTime);

	/** Takes the arguments of APlayerController::ServerUpdateCamera. */
	void ReceiveClientView(const FVector& Location, int32 PitchAndYaw);
	/** Discards the last report, because the view target has changed. */
	void ForgetClientView() { ClientView.Reset(); }

	/** Does nothing, because the manager never shakes the camera. */
	virtual void StopAllCameraShakes(bool bImmediately = true) {}

	// The manager keeps its modifiers, but does not apply them to the view.

	/** Returns null for a null or abstract class. */
	virtual UCameraModifier* AddNewCameraModifier(TSubclassOf<UCameraModifier> ModifierClass);
	/** Returns the first modifier of exactly this class, or null. */
	virtual UCameraModifier* FindCameraModifierByClass(TSubclassOf<UCameraModifier> ModifierClass);
	virtual bool RemoveCameraModifier(UCameraModifier* ModifierToRemove);

protected:
	UPROPERTY(Transient)
	TArray<TObjectPtr<UCameraModifier>> ModifierList;

private:
	/** A view as it travels to the server. */
	struct FClientView
	{
		FVector Location;
		int32 PitchAndYaw = 0;
	};

	FMinimalViewInfo ComputeView() const;

	/** The last report: the one sent on a client, and the one received on the server. */
	TOptional<FClientView> ClientView;
	float TimeSinceReport = 0.f;
	/** In how many more frames a client reports a view that has stopped changing. */
	int32 NumRepeatsLeft = 0;
};
