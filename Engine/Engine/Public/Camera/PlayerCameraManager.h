#pragma once

#include "GameFramework/Actor.h"
#include "PlayerCameraManager.generated.h"

/** Determines a player's point of view. It also exists on the server, which needs to know what a player looks at. */
UCLASS(notplaceable, transient, BlueprintType, Blueprintable)
class ENGINE_API APlayerCameraManager : public AActor
{
	GENERATED_BODY()

public:
	APlayerCameraManager(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(Transient)
	TObjectPtr<APlayerController> PCOwner;

	/** The horizontal field of view, in degrees. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=PlayerCameraManager)
	float DefaultFOV = 90.f;

	virtual float GetFOVAngle() const { return DefaultFOV; }

	virtual void InitializeFor(APlayerController* PC) { PCOwner = PC; }
	APlayerController* GetOwningPlayerController() const { return PCOwner; }
};
