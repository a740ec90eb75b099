#pragma once

#include "GameFramework/Actor.h"
#include "KRRadioactiveActor.generated.h"

/** A point of a level that radiates for as long as the actor exists. */
UCLASS()
class TESSELLARIS_API AKRRadioactiveActor : public AActor
{
	GENERATED_BODY()

public:
	AKRRadioactiveActor();

	void BeginPlay() override;

protected:
	UPROPERTY( EditAnywhere, Category = "Radioactivity" )
	float mRadioactiveDecay = 0.f;
};
