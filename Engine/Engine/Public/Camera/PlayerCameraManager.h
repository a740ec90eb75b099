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

	/** How far down and up the player can look, in degrees. */
	UPROPERTY(EditAnywhere, Category=PlayerCameraManager)
	float ViewPitchMin = -89.9f;

	UPROPERTY(EditAnywhere, Category=PlayerCameraManager)
	float ViewPitchMax = 89.9f;

	/** Whether the client decides about the view. Here it always does, within MaxClientCameraDistance. */
	UPROPERTY(EditAnywhere, Category=PlayerCameraManager)
	bool bUseClientSideCameraUpdates = true;

	/** Makes a client's next update report the view to the server, also if it has not changed. */
	bool bShouldSendClientSideCameraUpdate = false;

	/** The server believes a reported camera location only within this distance of the view target. */
	UPROPERTY(EditAnywhere, Category=PlayerCameraManager)
	float MaxClientCameraDistance = 600.f;

	virtual void InitializeFor(APlayerController* PC) { PCOwner = PC; }
	APlayerController* GetOwningPlayerController() const { return PCOwner; }

	virtual void GetCameraViewPoint(FVector& OutCamLoc, FRotator& OutCamRot) const;
	virtual FVector GetCameraLocation() const { return ComputeView().Location; }
	virtual FRotator GetCameraRotation() const { return ComputeView().Rotation; }
	/** Returns the locked field of view, or else that of the view. */
	virtual float GetFOVAngle() const { return LockedFOV > 0.f ? LockedFOV : ComputeView().FOV; }
	/** Locks the field of view, in degrees. A value of 0 or less unlocks it. */
	UFUNCTION(BlueprintCallable, Category=PlayerCameraManager)
	virtual void SetFOV(float NewFOV) { LockedFOV = FMath::Max(NewFOV, 0.f); }
	UFUNCTION(BlueprintCallable, Category=PlayerCameraManager)
	virtual void UnlockFOV() { LockedFOV = 0.f; }
	/** These two are additions of the game's engine build. During a ride, they add some degrees to DefaultFOV. */
	virtual void SetRideFOVOffset(float NewOffset) { RideFOVOffset = NewOffset; }
	virtual void ResetRideFOVOffset() { RideFOVOffset = 0.f; }
	AActor* GetViewTarget() const;
	/** Returns the view target, or the pawn of a controller that is one. Returns null if that is no pawn. */
	APawn* GetViewTargetPawn() const;
	/** Views are computed when they are asked for and never blend, so filling the cache only discards a client's outdated report. */
	FMinimalViewInfo GetCameraCacheView() const { return ComputeView(); }
	void FillCameraCache(const FMinimalViewInfo& NewInfo) { ForgetClientView(); }

	/** Lets the modifiers change a local player's view. On a client, reports the view to the server if it has changed. */
	virtual void UpdateCamera(float DeltaTime);
	/** Lets the modifiers change a player's turn, and then turns his view within its limits. */
	virtual void ProcessViewRotation(float DeltaTime, FRotator& OutViewRotation, FRotator& OutDeltaRot);

	/** Takes the arguments of APlayerController::ServerUpdateCamera. */
	void ReceiveClientView(const FVector& Location, int32 PitchAndYaw);
	/** Discards the last report, because the view target has changed. */
	void ForgetClientView() { ClientView.Reset(); }

	/** Does nothing, because the manager never shakes the camera. */
	virtual void StopAllCameraShakes(bool bImmediately = true) {}

	// --- Modifiers. Where one changes the view, the change holds until the next update ---

	/** Returns null for a null or abstract class. */
	virtual UCameraModifier* AddNewCameraModifier(TSubclassOf<UCameraModifier> ModifierClass);
	/** Returns the first modifier of exactly this class, or null. */
	virtual UCameraModifier* FindCameraModifierByClass(TSubclassOf<UCameraModifier> ModifierClass);
	/** Calls the function with each modifier, until it returns false. */
	virtual void ForEachCameraModifier(TFunctionRef<bool(UCameraModifier*)> Fn);
	virtual bool RemoveCameraModifier(UCameraModifier* ModifierToRemove);

protected:
	virtual void ApplyCameraModifiers(float DeltaTime, FMinimalViewInfo& InOutPOV);

	/** In the order in which they act. */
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
	FMinimalViewInfo ComputeUnmodifiedView() const;
	void ReportView(float DeltaTime);

	/** What the modifiers have added to the view in the last update. */
	FMinimalViewInfo ModifiedBy{ FVector::ZeroVector, FRotator::ZeroRotator, 0.f };
	float LockedFOV = 0.f;
	float RideFOVOffset = 0.f;

	/** The last report: the one sent on a client, and the one received on the server. */
	TOptional<FClientView> ClientView;
	float TimeSinceReport = 0.f;
	/** In how many more frames a client reports a view that has stopped changing. */
	int32 NumRepeatsLeft = 0;
};
