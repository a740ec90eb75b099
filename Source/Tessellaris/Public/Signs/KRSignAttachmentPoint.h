#pragma once

#include "Buildables/KRAttachmentPoint.h"
#include "KRSignAttachmentPoint.generated.h"

/** The place on a sign by which it is attached. */
UENUM( BlueprintType )
enum class ESignAttachmentPointSnapType : uint8
{
	ESAPST_Center,
	ESAPST_Top,
	ESAPST_Bottom,
};

/** A kind of attachment point that takes a sign only if its snap type and its size fit. */
UCLASS()
class TESSELLARIS_API UKRSignAttachmentPoint : public UKRAttachmentPointType
{
	GENERATED_BODY()

public:
	bool CanAttach_Implementation( const FKRAttachmentPoint& point, const FKRAttachmentPoint& targetPoint ) const override;

	UPROPERTY( EditDefaultsOnly, Category = "Attachment Point" )
	ESignAttachmentPointSnapType mSignSnapType = ESignAttachmentPointSnapType::ESAPST_Center;

	/** The greatest width and height of a sign at this point. A component of 0 or less sets no limit. */
	UPROPERTY( EditDefaultsOnly, Category = "Attachment Point" )
	FVector2D mMaxSignSize = FVector2D::ZeroVector;
};
