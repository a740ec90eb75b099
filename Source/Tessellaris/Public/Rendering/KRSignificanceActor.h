#pragma once

#include "GameFramework/Actor.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRSignificanceActor.generated.h"

/** An actor for level designers that is told when players come and go. Subclasses answer GainedSignificance and LostSignificance. */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRSignificanceActor : public AActor, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRSignificanceActor();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	float GetSignificanceRange() override { return mSignificanceRange; }

	UPROPERTY( EditAnywhere, Category = "Significance" )
	float mSignificanceRange = 8000.f;

	/** Whether the actor registers itself as a static object from BeginPlay to EndPlay. */
	UPROPERTY( EditAnywhere, Category = "Significance" )
	bool bIsStatic = true;
};
