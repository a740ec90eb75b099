/*
 * Keeps render bounds around a range of item transforms, and marks the render transform dirty only
 * after those bounds have changed.
 */
#include "Conveyors/KRConveyorItemInstanceComponent.h"

#include "Engine/StaticMesh.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorItemInstanceComponent )

void UKRConveyorItemInstanceComponent::UpdateCustomBounds( const TArray<FTransform>& transforms, int32 start, int32 end )
{
	if( !GetStaticMesh() || transforms.IsEmpty() || !IsVisible() )
	{
		return;
	}
	const FBoxSphereBounds MeshBounds = GetStaticMesh()->GetBounds();
	FBoxSphereBounds Needed = MeshBounds.TransformBy( transforms[ FMath::Min( start, transforms.Num() - 1 ) ] );
	for( int32 Index = start; Index < FMath::Min( end - 1, transforms.Num() ); ++Index )
	{
		Needed = Needed + MeshBounds.TransformBy( transforms[ Index ] );
	}
	// Bounds are replaced only when the items leave them or when they contain a NaN, so they do
	// not shrink in between.
	if( mCustomBounds.GetBox().IsInside( Needed.GetBox() ) && !mCustomBounds.ContainsNaN() )
	{
		return;
	}

	// The slack saves updates: a half extent of 100 is stored as 150, so items can move 50 before
	// the next one.
	constexpr double Slack = 1.5;
	mCustomBounds = FBoxSphereBounds( Needed.Origin, Needed.BoxExtent * Slack, Needed.SphereRadius * Slack );
	mIsRenderTransformDirty = true;
}

void UKRConveyorItemInstanceComponent::UpdateRenderState_internal()
{
	if( mIsRenderTransformDirty )
	{
		mIsRenderTransformDirty = false;
		MarkRenderTransformDirty();
	}
}
