/*
 * Turns an attachment component into a plain point with its relative transform and type and the
 * given owner, and tells by an actor's class whether the point is meant for it.
 */
#include "Buildables/KRAttachmentPointComponent.h"

#include "Buildables/KRBuildable.h"
#include "Hologram/KRHologram.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAttachmentPointComponent )

FKRAttachmentPoint UKRAttachmentPointComponent::CreateAttachmentPoint( AActor* owner ) const
{
	FKRAttachmentPoint Point;
	Point.RelativeTransform = GetRelativeTransform();
	Point.Type = mType;
	Point.Owner = owner;
	return Point;
}

bool UKRAttachmentPointComponent::IsUsedBy( const AActor* owner ) const
{
	switch( mUsage )
	{
	case EAttachmentPointUsage::EAPU_Default: return true;
	// A null owner passes only under the default usage.
	case EAttachmentPointUsage::EAPU_BuildableOnly: return Cast<AKRBuildable>( owner ) != nullptr;
	case EAttachmentPointUsage::EAPU_HologramOnly: return Cast<AKRHologram>( owner ) != nullptr;
	}
	return false;
}
