#pragma once

#include "Buildables/KRBuildable.h"
#include "Components/SplineComponent.h"
#include "KRBuildableRoad.generated.h"

class UKRRoadConnectionComponent;
class UKRSplineComponent;

/** A stretch of road along a spline, with a connection at each end. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableRoad : public AKRBuildable
{
	GENERATED_BODY()

public:
	AKRBuildableRoad( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	/** The road's points, in local space. They are read in BeginPlay and sent to clients once, so set them before the spawn is finished. */
	UPROPERTY( SaveGame, Replicated )
	TArray<FSplinePointData> mSplineData;

	/** The connections at the first and at the last point. Both face away from the road. */
	UPROPERTY( VisibleAnywhere, Category = "Road" )
	TObjectPtr<UKRRoadConnectionComponent> mConnection0;
	UPROPERTY( VisibleAnywhere, Category = "Road" )
	TObjectPtr<UKRRoadConnectionComponent> mConnection1;

	UPROPERTY( VisibleAnywhere, Category = "Road" )
	TObjectPtr<UKRSplineComponent> mSplineComponent;

private:
	UKRRoadConnectionComponent* CreateConnection( FName name );
};
