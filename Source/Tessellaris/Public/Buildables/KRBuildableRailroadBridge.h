#pragma once

#include "Buildables/KRBuildable.h"
#include "Components/SplineComponent.h"
#include "KRBuildableRailroadBridge.generated.h"

class UKRSplineComponent;

/** A deck along a spline, on which tracks can be laid. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableRailroadBridge : public AKRBuildable
{
	GENERATED_BODY()

public:
	AKRBuildableRailroadBridge();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	/** Returns the length of the spline, once the bridge has begun play. */
	UFUNCTION( BlueprintPure, Category = "Bridge" )
	float GetLength() const;

	/** The points of the spline, in the actor's space. Set them before the bridge begins play. */
	UPROPERTY( SaveGame, Replicated )
	TArray<FSplinePointData> mSplineData;

protected:
	UPROPERTY( VisibleAnywhere, Category = "Bridge" )
	TObjectPtr<UKRSplineComponent> mSplineComponent;
};
