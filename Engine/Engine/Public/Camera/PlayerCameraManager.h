#pragma once

#include "GameFramework/Actor.h"
#include "PlayerCameraManager.generated.h"

/** Decides from where a player sees. On the server too: what a player looks at is asked for there. */
UCLASS(notplaceable, transient, BlueprintType, Blueprintable)
class ENGINE_API APlayerCameraManager : public AActor
{
	GENERATED_BODY()

public:
	APlayerCameraManager(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY(Transient)
	TObjectPtr<APlayerController> PCOwner;

	virtual void InitializeFor(APlayerController* PC) { PCOwner = PC; }
	APlayerController* GetOwningPlayerController() const { return PCOwner; }
};
