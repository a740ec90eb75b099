#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "CameraModifier.generated.h"

class AActor;
class APlayerCameraManager;
struct FMinimalViewInfo;

/** Changes what a local player sees, or how he turns his view. It lives in his camera manager. */
UCLASS(BlueprintType, Blueprintable)
class ENGINE_API UCameraModifier : public UObject
{
	GENERATED_BODY()

public:
	/** The modifiers of a camera manager act in ascending order of their priority. It counts when the modifier is added. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=CameraModifier)
	uint8 Priority = 127;

	UFUNCTION(BlueprintPure, Category=CameraModifier)
	virtual bool IsDisabled() const { return bDisabled; }

	virtual void AddedToCamera(APlayerCameraManager* Camera) { CameraOwner = Camera; }
	/** Returns what the player looks from, or null outside a camera manager. */
	virtual AActor* GetViewTarget() const;

	/** Changes the view. Called once a frame. Returns whether the modifiers after this one are skipped. */
	virtual bool ModifyCamera(float DeltaTime, FMinimalViewInfo& InOutPOV);
	/** Changes the player's turn, or the view that he turns. Called once a frame, before the turn. Returns whether the modifiers after this one are skipped. */
	virtual bool ProcessViewRotation(AActor* ViewTarget, float DeltaTime, FRotator& OutViewRotation, FRotator& OutDeltaRot) { return false; }

protected:
	/** Does the work of the public function, which passes the view in and out in its parts. */
	virtual void ModifyCamera(
		float DeltaTime, FVector ViewLocation, FRotator ViewRotation, float FOV, FVector& NewViewLocation, FRotator& NewViewRotation, float& NewFOV)
	{}

	UPROPERTY(Transient)
	TObjectPtr<APlayerCameraManager> CameraOwner;

	bool bDisabled = false;
};
