/*
 * Declares an actor that holds one brush component and gives out a pointer to it.
 */
#pragma once

#include "GameFramework/Actor.h"
#include "Brush.generated.h"

class UBrushComponent;

/** An actor that defines a shape in space. */
UCLASS(hidecategories=(Object, Collision, Display, Rendering, Physics, Input, Blueprint), showcategories=("Input|MouseInput", "Input|TouchInput"), NotBlueprintable)
class ENGINE_API ABrush : public AActor
{
	GENERATED_BODY()

public:
	ABrush(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UBrushComponent* GetBrushComponent() const { return BrushComponent; }

private:
	/* C++ code outside the class reads this through GetBrushComponent. AllowPrivateAccess is
	   needed because a private property may not otherwise be exposed to Blueprints. */
	UPROPERTY(VisibleAnywhere, BlueprintReadOnly, Category=Collision, meta=(AllowPrivateAccess="true"))
	TObjectPtr<UBrushComponent> BrushComponent;
};
