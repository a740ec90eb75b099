#pragma once

#include "GameFramework/Actor.h"
#include "KRProfileSpline.generated.h"

/** Measures performance while content moves a view along a spline: every frame that takes too long is logged with its place. */
UCLASS( Config = Engine )
class TESSELLARIS_API AKRProfileSpline : public AActor
{
	GENERATED_BODY()

public:
	AKRProfileSpline();

	void Tick( float dt ) override;

	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Profiling" )
	void StartProfile();
	/** Returns how far the view has come, in seconds. */
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Profiling" )
	float GetCurrentDuration();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Profiling" )
	FTransform GetCurrentView();

	/** The seconds that the whole way takes. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Profiling" )
	float Duration = 0.f;
};
