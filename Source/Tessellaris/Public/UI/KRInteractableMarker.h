#pragma once

#include "GameFramework/Actor.h"
#include "KRInteractableMarker.generated.h"

class AKRPlayerController;
class USplineMeshComponent;
class UWidgetComponent;

/** Marks an actor that the local player can interact with. It follows the actor, and its mesh faces the camera at a constant width on the screen. */
UCLASS()
class TESSELLARIS_API AKRInteractableMarker : public AActor
{
	GENERATED_BODY()

public:
	AKRInteractableMarker();

	void BeginPlay() override;
	void Tick( float deltaSeconds ) override;

	/** Starts to follow an actor, and resets the marker's scale. With null, the marker stays where it is. */
	UFUNCTION( BlueprintCallable, Category = "Marker" )
	void SetTrackedActor( AActor* trackedActor );
	UFUNCTION( BlueprintPure, Category = "Marker" )
	AActor* GetTrackedActor() const { return mTrackedActor; }

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Marker" )
	void OnSetActorTracked();

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Marker" )
	TObjectPtr<UWidgetComponent> mIconWidget;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Marker" )
	TObjectPtr<USplineMeshComponent> mSplineMesh;

	/** In pixels. */
	UPROPERTY( EditAnywhere, Category = "Marker" )
	float mDesiredScreenRadius = 10.f;

private:
	void FaceCamera();

	UPROPERTY( Transient )
	TObjectPtr<AActor> mTrackedActor;

	/** The controller whose camera the mesh faces. Without one, the mesh neither turns nor scales. */
	UPROPERTY( Transient )
	TObjectPtr<AKRPlayerController> mCachePlayerController;
};
