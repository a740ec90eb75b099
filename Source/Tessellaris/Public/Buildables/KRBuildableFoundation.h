#pragma once

#include "Buildables/KRBuildableFactoryBuilding.h"
#include "Buildables/KRFoundationSide.h"
#include "KRBuildableFoundation.generated.h"

/** A slab that factories stand on. Its sizes and sides are what holograms snap to. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableFoundation : public AKRBuildableFactoryBuilding
{
	GENERATED_BODY()

public:
	AKRBuildableFoundation( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	FSimpleBuildingInfo GetRainOcclusionInfo() const override { return FSimpleBuildingInfo::DefaultSquareFoundation( this ); }

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Foundation" )
	float mWidth = 800.f;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Foundation" )
	float mDepth = 800.f;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Foundation" )
	float mHeight = 0.f;

	/** How much the top rises along the depth. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Foundation" )
	float mElevation = 0.f;

	/** Whether the foundation is an open frame. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Foundation" )
	bool mIsFrame = false;

	/** The sides that other architecture pieces cannot snap to. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Foundation" )
	FFoundationSideSelectionFlags mDisableSnapOn;

	/** The sides that attachments cannot snap to. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Foundation" )
	FFoundationSideSelectionFlags mDisableAttachmentSnapOn;
};

/** A foundation without a mesh component, for classes that are drawn through their instance data. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableFoundationLightweight : public AKRBuildableFoundation
{
	GENERATED_BODY()

public:
	AKRBuildableFoundationLightweight( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );
};
