#include "World/KRFoliageResourceUserData.h"

#include "Engine/StaticMesh.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRFoliageResourceUserData)

bool UKRFoliageResourceUserData::MeshHasIdentifier( const UStaticMesh* mesh, TSubclassOf<UKRFoliageIdentifier> identifier )
{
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
	return !identifier || mFoliageIdentifiers.ContainsByPredicate( [ identifier ]( const UClass* each ) { return each && each->IsChildOf( identifier ); } );
}
