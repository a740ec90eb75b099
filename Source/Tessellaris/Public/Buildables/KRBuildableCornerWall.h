#pragma once

#include "Buildables/KRBuildableFactoryBuilding.h"
#include "KRBuildableCornerWall.generated.h"

/** The piece that closes the corner between two angled walls. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableCornerWall : public AKRBuildableFactoryBuilding
{
	GENERATED_BODY()

public:
	AKRBuildableCornerWall( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() )
		: Super( objectInitializer )
	{}

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Corner Wall" )
	float mSize = 0.f;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Corner Wall" )
	float mHeight = 0.f;

	/** Whether the piece is upside down. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Corner Wall" )
	bool mIsInverted = false;
};

/** A corner wall without a mesh component, for classes that are drawn through their instance data. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableCornerWallLightweight : public AKRBuildableCornerWall
{
	GENERATED_BODY()

public:
	AKRBuildableCornerWallLightweight( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );
};
