#pragma once

#include "Buildables/KRBuildableFactoryBuilding.h"
#include "KRBuildableWall.generated.h"

UENUM( BlueprintType )
enum class EBuildableWallType : uint8
{
	BWT_Normal,
	BWT_Glass,
	BWT_DiagonalUp,
	BWT_DiagonalDown,
	BWT_Frame,
};

/** A wall. Its sizes are what holograms snap to. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableWall : public AKRBuildableFactoryBuilding
{
	GENERATED_BODY()

public:
	AKRBuildableWall( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	/** Gives the direction and the distance from the wall's base to its top, in local space. The direction is zero for a wall without a size. */
	void CalculateLocalSnapOffset( FVector& out_offset, float& out_length ) const;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Wall" )
	float mWidth = 0.f;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Wall" )
	float mHeight = 0.f;

	/** How much the wall rises along its width. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Wall" )
	float mElevation = 0.f;

	/** How far the top of an angled wall leans forward. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Wall" )
	float mAngularDepth = 0.f;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Wall" )
	EBuildableWallType mWallType = EBuildableWallType::BWT_Normal;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Wall" )
	TArray<TSubclassOf<AKRBuildableWall>> mAngledVariants;
};

/** A wall without a mesh component, for classes that are drawn through their instance data. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableWallLightweight : public AKRBuildableWall
{
	GENERATED_BODY()

public:
	AKRBuildableWallLightweight( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );
};
