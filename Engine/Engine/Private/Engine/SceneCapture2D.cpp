/*
 * Builds the scene capture actor with its capture component as the root, and adds the primitives
 * of an actor to the show-only list of such a component.
 */
#include "Engine/SceneCapture2D.h"

#include "Components/PrimitiveComponent.h"
#include "Components/SceneCaptureComponent2D.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(SceneCapture2D)

ASceneCapture2D::ASceneCapture2D(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	CaptureComponent2D = CreateDefaultSubobject<USceneCaptureComponent2D>(TEXT("NewSceneCaptureComponent2D"));
	RootComponent = CaptureComponent2D;
}

void USceneCaptureComponent2D::ShowOnlyActorComponents(AActor* InActor, const bool bIncludeFromChildActors)
{
	if (!InActor)
	{
		return;
	}
	TInlineComponentArray<UPrimitiveComponent*> Primitives;
	// Only components that the actor has now are added; later ones need another call.
	InActor->GetComponents(Primitives, bIncludeFromChildActors);
	for (UPrimitiveComponent* const Primitive : Primitives)
	{
		ShowOnlyComponents.Add(Primitive);
	}
}
