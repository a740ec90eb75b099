#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRAttachmentPoint.generated.h"

class AActor;
class UKRAttachmentPointType;

/** A place on a building or hologram to which small pieces snap. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRAttachmentPoint
{
	GENERATED_BODY()

	virtual ~FKRAttachmentPoint() = default;

	/** Returns whether this point may snap to the other. A point without a type snaps to every point but itself. */
	bool CanAttachTo( const FKRAttachmentPoint& other ) const;

	/** The transform relative to Owner. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Attachment Point" )
	FTransform RelativeTransform;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Attachment Point" )
	TSubclassOf<UKRAttachmentPointType> Type;

	UPROPERTY( BlueprintReadOnly, Category = "Attachment Point" )
	TObjectPtr<AActor> Owner;
};

/** A kind of attachment point. Each kind is a subclass, used through its default object. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRAttachmentPointType : public UObject
{
	GENERATED_BODY()

public:
	/**
	 * Returns whether point, which is of this type, may snap to targetPoint. That is so when the target has no type, has this type, has a
	 * type of mAllowedAttachmentPointSnapTypes, or is a content variant of the same native subclass.
	 */
	UFUNCTION( BlueprintNativeEvent, Category = "Attachment Point" )
	bool CanAttach( const FKRAttachmentPoint& point, const FKRAttachmentPoint& targetPoint ) const;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Attachment Point" )
	TArray<TSubclassOf<UKRAttachmentPointType>> mAllowedAttachmentPointSnapTypes;
};
