#include "Conveyors/KRConveyorBeltItem.h"

#include "GameFramework/Actor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorBeltItem )

float FConveyorBeltItem::SnapBehind( float lastOffset, float requestedOffset, float step )
{
	// The extra unit keeps a request that is exactly on a step from being rounded to the step before it.
	const float Slack = lastOffset - requestedOffset - Spacing + 1.f;
	return lastOffset - ( Spacing + ( Slack > 0.f ? step * FMath::TruncToFloat( Slack / step ) : 0.f ) );
}

bool FConveyorBeltItem::LoadList( FArchive& ar, TArray<FConveyorBeltItem>& out_items )
{
	int32 Count = 0;
	ar << Count;

	// The list grows only by items that were really read, so a wrong count allocates nothing and loses nothing.
	out_items.Reset();
	while( out_items.Num() < Count && !ar.IsError() )
	{
		FConveyorBeltItem Loaded;
		Loaded.SerializeForSave( ar );
		if( !ar.IsError() )
		{
			out_items.Add( MoveTemp( Loaded ) );
		}
	}

	// A crowded conveyor pushes its items back beyond its input end, but never further than one spacing for each.
	const float LowestOffset = -Spacing * ( out_items.Num() + 1 );
	bool IsSound = !ar.IsError() && out_items.Num() == Count;
	for( FConveyorBeltItem& Loaded : out_items )
	{
		if( !FMath::IsFinite( Loaded.Offset ) || Loaded.Offset < LowestOffset )
		{
			Loaded.Offset = 0.f;
			IsSound = false;
		}
	}
	return IsSound;
}

void FConveyorBeltItem::ConvertLegacyStates( TArray<FConveyorBeltItem>& items )
{
	for( FConveyorBeltItem& Loaded : items )
	{
		FInventoryItem& Item = Loaded.Item;
		if( Item.IsValid() )
		{
			Item.Internal_ConvertLegacyItemState();
		}
		else if( Item.LegacyItemStateActor )
		{
			Item.LegacyItemStateActor->Destroy();
		}
		Item.LegacyItemStateActor = nullptr;
	}
}
