/*
 * Describes what a static mesh yields and how it behaves as foliage, as user data attached to the
 * mesh asset. The static methods start from a mesh and fall back to a neutral answer if it is null
 * or has no such data. The other queries choose effects, match identifier classes and build the
 * text shown to a player.
 */
#include "World/KRFoliageResourceUserData.h"

#include "Engine/StaticMesh.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFoliageResourceUserData )

void UKRFoliageResourceUserData::PostLoad()
{
	Super::PostLoad();
	// Data without any identifier counts as pickupable.
	if( mFoliageIdentifiers.IsEmpty() )
	{
		mFoliageIdentifiers.Add( UKRFoliageIdentifier_Pickupable::StaticClass() );
	}
	// Swapping does not keep the order, which IdentifiesWith does not need since it asks for any
	// match.
	mFoliageIdentifiers.RemoveAllSwap( []( const TSubclassOf<UKRFoliageIdentifier>& identifier ) { return !identifier; } );
}

const UKRFoliageResourceUserData* UKRFoliageResourceUserData::Find( const UStaticMesh* mesh )
{
	return IsValid( mesh ) ? mesh->GetAssetUserData<UKRFoliageResourceUserData>() : nullptr;
}

bool UKRFoliageResourceUserData::MeshHasIdentifier( const UStaticMesh* mesh, TSubclassOf<UKRFoliageIdentifier> identifier )
{
	// Looks at each user data entry of the mesh, so one matching entry is enough. Entries of other
	// classes fail the cast and are passed over.
	return IsValid( mesh )
		&& mesh->AssetUserData.ContainsByPredicate(
			[ identifier ]( const UAssetUserData* userData )
			{
				const UKRFoliageResourceUserData* const Resource = Cast<UKRFoliageResourceUserData>( userData );
				return Resource && Resource->IdentifiesWith( identifier );
			} );
}

bool UKRFoliageResourceUserData::IdentifiesWith( TSubclassOf<UKRFoliageIdentifier> identifier ) const
{
	// A null identifier matches everything. Otherwise a listed class matches if it is the
	// requested class or derives from it, but not if it is its parent.
	return !IsValid( *identifier )
		|| mFoliageIdentifiers.ContainsByPredicate( [ identifier ]( const UClass* each ) { return each && each->IsChildOf( identifier ); } );
}

EProximityEffectTypes UKRFoliageResourceUserData::GetProximityEffectTypeByMesh( const UStaticMesh* mesh )
{
	const UKRFoliageResourceUserData* const UserData = Find( mesh );
	return UserData ? UserData->EffectCategory : EProximityEffectTypes::PET_None;
}

TArray<int32> UKRFoliageResourceUserData::GetProximityEffectIdsByMesh( const UStaticMesh* mesh )
{
	const UKRFoliageResourceUserData* const UserData = Find( mesh );
	return UserData ? UserData->FoliageTypeIDs : TArray<int32>();
}

bool UKRFoliageResourceUserData::GetIsCaveTypeByMesh( const UStaticMesh* mesh )
{
	const UKRFoliageResourceUserData* const UserData = Find( mesh );
	return UserData && UserData->bIsCaveMesh;
}

UParticleSystem* UKRFoliageResourceUserData::GetExplosionDestroyedEffect() const
{
	if( mExplosionDestroyedEffect )
	{
		return mExplosionDestroyedEffect;
	}
	// The pickup effect is the last resort, so the result is null only if all three effects are
	// unset.
	return mVehicleDestroyedEffect ? mVehicleDestroyedEffect : mPickupEffect;
}

FText UKRFoliageResourceUserData::GetLookAtText( const UKRFoliageResourceUserData* userData )
{
	FText Text = FText::FromString( TEXT( "No item in foliage" ) );
	bool HasItem = false;
	for( const FItemDropWithChance& Item : userData ? userData->mPickupItems : TArray<FItemDropWithChance>() )
	{
		// Only certain drops are named. With chances 1.0, 0.5 and 1.0, the first name replaces the
		// placeholder text, the second item is skipped, and the third is joined to the first by
		// the pattern.
		if( Item.DropChance < 1.f )
		{
			continue;
		}
		const FText Name = UKRItemDescriptor::GetItemName( Item.Drop.ItemClass );
		Text = HasItem ? FText::Format( LOCTABLE( "General_UI", "World/Foliage/LookAtDescription/Pattern" ), Text, Name )
					   : FText::Format( NSLOCTEXT( "Foliage", "FoliageName", "{0}" ), Name );
		HasItem = true;
	}
	return Text;
}
