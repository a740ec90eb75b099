#pragma once

#include "UObject/SoftObjectPtr.h"
#include "Engine/DeveloperSettings.h"
#include "CineCameraSettings.generated.h"

/** How a camera chooses the distance at which things are sharp. */
UENUM(BlueprintType)
enum class ECameraFocusMethod : uint8
{
	/** Leaves the depth of field to the post-processing. */
	DoNotOverride,
	/** Focuses at a fixed distance. */
	Manual,
	/** Focuses on an actor. */
	Tracking,
	/** Everything is sharp. */
	Disable,
	MAX UMETA(Hidden)
};

/** The actor on which a camera focuses. */
USTRUCT(BlueprintType)
struct FCameraTrackingFocusSettings
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Tracking Focus Settings")
	TSoftObjectPtr<AActor> ActorToTrack;

	/** An offset from the actor, in its own space. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Tracking Focus Settings")
	FVector RelativeOffset = FVector::ZeroVector;
};

/** How a camera focuses. */
USTRUCT(BlueprintType)
struct FCameraFocusSettings
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Focus Method")
	ECameraFocusMethod FocusMethod = ECameraFocusMethod::Manual;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Manual Focus Settings")
	float ManualFocusDistance = 100000.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Tracking Focus Settings")
	FCameraTrackingFocusSettings TrackingFocusSettings;

	/** Is added to the distance of each method. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="General Focus Settings")
	float FocusOffset = 0.f;
};

/** The defaults of all cinema cameras. */
UCLASS(config=Engine, defaultconfig)
class GAMEPLAYCAMERAS_API UCineCameraSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** The aperture of a new camera, in f-stops. */
	UPROPERTY(config, EditAnywhere, Category=Lens)
	float DefaultLensFStop = 2.8f;
};
