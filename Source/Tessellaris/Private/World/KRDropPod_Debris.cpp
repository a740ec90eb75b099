/*
 * Scatters random items around the crash site linked to a drop pod. The pod's tier selects the
 * item groups, each group contributes some of its entries, and the shuffled result is laid out on
 * the crash site's spawn places, one item per place. The flag set at the end keeps a pod from
 * doing this twice.
 */
#include "World/KRDropPod.h"

#include "Algo/RandomShuffle.h"
#include "Components/SceneComponent.h"
#include "Engine/Level.h"
#include "Engine/World.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Resources/KRItemDescriptor.h"
#include "World/KRCrashSiteDebris.h"

AKRCrashSiteDebris* AKRDropPod::GetCrashSiteDebrisActor() const { return Cast<AKRCrashSiteDebris>( mLinkedCrashSiteDebris.Get() ); }

TArray<FItemAmount> AKRDropPod::DrawDebris() const
{
	TArray<FItemAmount> Items;
	const TArray<FKRDropPodDebrisPackage>& Tiers = UKRDropPodSettings::Get()->mDebrisPackageTiers;
	if( Tiers.IsValidIndex( mDebrisTier ) )
	{
		for( const FKRDropPodDebrisGroup& Group : Tiers[ mDebrisTier ].ItemGroups )
		{
			DrawDebrisFromGroup( Group, Items );
		}
	}
	// Items beyond the number of places are not spawned. With 8 items and 5 places, the shuffle
	// lets chance pick the 5; without it the last groups would always lose.
	Algo::RandomShuffle( Items );
	return Items;
}

void AKRDropPod::DrawDebrisFromGroup( const FKRDropPodDebrisGroup& group, TArray<FItemAmount>& out_items ) const
{
	const int32 RandomNum = FMath::RandRange( group.MinItems, group.MaxItems );
	const int32* const Override = mDebrisRarityOverrides.Find( group.Rarity );
	// An override replaces the random number, but neither can exceed the pool: a draw of 4 from a
	// pool of 3 gives 3.
	const int32 Num = FMath::Min( Override ? *Override : RandomNum, group.ItemPool.Num() );

	TArray<int32> Order;
	for( int32 Index = 0; Index < group.ItemPool.Num(); ++Index )
	{
		Order.Add( Index );
	}
	// Shuffling indices and taking the first ones draws without repetition, so no entry comes up
	// twice.
	Algo::RandomShuffle( Order );
	for( int32 Index = 0; Index < Num; ++Index )
	{
		const FKRDropPodDebrisItemEntry& Entry = group.ItemPool[ Order[ Index ] ];
		const float StackFraction = FMath::FRandRange( Entry.MinStackSize, Entry.MaxStackSize );
		const TSubclassOf<UKRItemDescriptor> ItemClass = Entry.ItemClass.LoadSynchronous();
		const int32 StackSize = ItemClass ? UKRItemDescriptor::GetStackSize( ItemClass ) : 0;
		// The entry's sizes are fractions of a full stack: 0.25 of a stack of 100 gives 25.
		out_items.Emplace( ItemClass, FMath::RoundToInt32( StackSize * StackFraction ) );
	}
}

void AKRDropPod::SpawnDebrisAroundDropPod()
{
	const AKRCrashSiteDebris* const CrashSite = GetCrashSiteDebrisActor();
	if( !GetWorld()->IsGameWorld() || !CrashSite )
	{
		return;
	}
	const TArray<FItemAmount> Items = DrawDebris();
	const TArray<FTransform>& Places = CrashSite->GetItemDropSpawnLocations();
	for( int32 Index = 0; Index < FMath::Min( Items.Num(), Places.Num() ); ++Index )
	{
		// The places are relative to the crash site, so the local transform comes first and the
		// crash site's second.
		const FTransform Transform = Places[ Index ] * CrashSite->GetRootComponent()->GetComponentTransform();
		const FName Name( *FString::Printf( TEXT( "%s_ItemPickup_%d" ), *CrashSite->GetName(), Index ) );
		AKRItemPickup_Spawnable* const Pickup = AKRItemPickup_Spawnable::CreateItemDrop( nullptr, GetWorld(),
			FInventoryStack( Items[ Index ].Amount, Items[ Index ].ItemClass ), Transform.GetLocation(), Transform.Rotator(), nullptr, GetLevel(), Name );
		if( Pickup )
		{
			Pickup->SetOwner( this );
			mSpawnedPickups.Add( Pickup );
		}
	}
	mSpawnedDebris = true;
}
