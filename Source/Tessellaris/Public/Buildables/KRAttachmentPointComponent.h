#pragma once

#include "Buildables/KRAttachmentPoint.h"
#include "Components/SceneComponent.h"
#include "KRAttachmentPointComponent.generated.h"

/** Who gets an attachment point from a component. */
UENUM( BlueprintType )
enum class EAttachmentPointUsage : uint8
{
	EAPU_Default,
	EAPU_BuildableOnly,
	EAPU_HologramOnly,
};

/** Marks an attachment point on a building or in its decoration template. */
UCLASS( Blueprintable, meta=(BlueprintSpawnableComponent) )
class TESSELLARIS_API UKRAttachmentPointComponent : public USceneComponent
{
	GENERATED_BODY()

public:
	FKRAttachmentPoint CreateAttachmentPoint( AActor* owner ) const;

	/** Returns whether mUsage gives this kind of actor a point. */
	bool IsUsedBy( const AActor* owner ) const;

protected:
	UPROPERTY( EditAnywhere, Category = "Attachment Point" )
	EAttachmentPointUsage mUsage = EAttachmentPointUsage::EAPU_Default;

	UPROPERTY( EditAnywhere, Category = "Attachment Point" )
	TSubclassOf<UKRAttachmentPointType> mType;
};
