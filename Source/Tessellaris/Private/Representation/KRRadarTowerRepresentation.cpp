/*
 * Keeps a replicated list of what a radar tower has found, with one entry per descriptor class and
 * its count. UpdateScannedActors brings the list in line with a new scan by changing only what
 * differs, which keeps network traffic low. The two getters filter the list by scannable type.
 */
#include "Representation/KRRadarTowerRepresentation.h"

#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRadarTowerRepresentation )

void UKRRadarTowerRepresentation::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRRadarTowerRepresentation, mFoundActors );
}

// With A:2 and B:1 in the list and a scan of A:3 and C:1, B is removed, A is set to 3 and C is
// added. An equal scan marks nothing dirty.
void UKRRadarTowerRepresentation::UpdateScannedActors( const TMap<TSubclassOf<UKRItemDescriptor>, int32>& foundActors )
{
	TArray<FScanObjectPair>& Items = mFoundActors.Items;
	// The swap changes the order of the entries, so no one may rely on their indices. A removed
	// entry leaves no item to mark, hence the mark on the whole array.
	if( Items.RemoveAllSwap( [ &foundActors ]( const FScanObjectPair& item ) { return !foundActors.Contains( item.ItemDescriptor ); } ) > 0 )
	{
		mFoundActors.MarkArrayDirty();
	}
	for( const TPair<TSubclassOf<UKRItemDescriptor>, int32>& Found : foundActors )
	{
		FScanObjectPair* const Item = Items.FindByPredicate( [ &Found ]( const FScanObjectPair& item ) { return item.ItemDescriptor == Found.Key; } );
		if( !Item )
		{
			FScanObjectPair& NewItem = Items.AddDefaulted_GetRef();
			NewItem.ItemDescriptor = Found.Key;
			NewItem.NumActorsFound = Found.Value;
			mFoundActors.MarkArrayDirty();
		}
		else if( Item->NumActorsFound != Found.Value )
		{
			Item->NumActorsFound = Found.Value;
			mFoundActors.MarkItemDirty( *Item );
		}
	}
}

// Matches are appended; what the caller's array already holds stays in it.
void UKRRadarTowerRepresentation::GetFoundWeakSignals( TArray<FScanObjectPair>& out_weakSignals ) const
{
	for( const FScanObjectPair& Item : mFoundActors.Items )
	{
		if( UKRItemDescriptor::GetScannableActorType( Item.ItemDescriptor ) == EScannableActorType::RTWOT_WeakSignal )
		{
			out_weakSignals.Add( Item );
		}
	}
}

void UKRRadarTowerRepresentation::AppendFoundClasses( EScannableActorType type, TArray<TSubclassOf<UKRItemDescriptor>>& out_classes ) const
{
	for( const FScanObjectPair& Item : mFoundActors.Items )
	{
		if( UKRItemDescriptor::GetScannableActorType( Item.ItemDescriptor ) == type )
		{
			out_classes.Add( Item.ItemDescriptor );
		}
	}
}
