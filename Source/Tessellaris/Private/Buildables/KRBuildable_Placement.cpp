/*
 * Works out the space a building needs and the points where others attach. GetAttachmentPoints
 * returns pointers into mAttachmentPoints, which become invalid when that array is rebuilt or
 * resized.
 */
#include "Buildables/KRBuildable.h"

#include "Buildables/KRAttachmentPointComponent.h"
#include "Buildables/KRDecorationTemplate.h"

FBox AKRBuildable::GetCombinedClearanceBox() const
{
	// Starts invalid and stays so without a valid clearance. Boxes spanning 0 to 100 and 50 to 300
	// on X combine to 0 to 300.
	FBox Combined( ForceInit );
	for( const FKRClearanceData& Clearance : mClearanceData )
	{
		if( Clearance.IsValid() )
		{
			Combined += Clearance.GetTransformedClearanceBox();
		}
	}
	return Combined;
}

void AKRBuildable::GetAttachmentPoints( TArray<const FKRAttachmentPoint*>& out_points ) const
{
	for( const FKRAttachmentPoint& Point : mAttachmentPoints )
	{
		out_points.Add( &Point );
	}
}

void AKRBuildable::CreateAttachmentPointsFromComponents( TArray<FKRAttachmentPoint>& out_points, AActor* owner ) const
{
	// Template components come from this building's decorator class, the others from the owner,
	// which may be another actor.
	TArray<UKRAttachmentPointComponent*> Components = AKRDecorationTemplate::GetComponentsFromSubclass<UKRAttachmentPointComponent>( mDecoratorClass.Get() );
	owner->ForEachComponent<UKRAttachmentPointComponent>(
		false, [ &Components ]( UKRAttachmentPointComponent* component ) { Components.AddUnique( component ); } );

	out_points.Reset();
	for( const UKRAttachmentPointComponent* Component : Components )
	{
		if( Component->IsUsedBy( owner ) )
		{
			out_points.Add( Component->CreateAttachmentPoint( owner ) );
		}
	}
}
