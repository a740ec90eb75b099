/*
 * Exposes a spline to the editor and Blueprints through a placeable actor.
 */
#pragma once

#include "GameFramework/Actor.h"
#include "KRSplinePath.generated.h"

class USplineComponent;

/** An actor that only carries a spline. */
UCLASS()
class TESSELLARIS_API AKRSplinePath : public AActor
{
	GENERATED_BODY()

public:
	AKRSplinePath( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	/* Blueprints can't replace the component, but they can still change its points. */
	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "Spline" )
	TObjectPtr<USplineComponent> mSpline;
};
