/*
 * Marks geysers as unfit for portable miners and, when play begins, releases a geyser that has
 * more than one geothermal generator attached.
 */
#include "Resources/KRResourceNodeGeyser.h"

#include "Buildables/KRBuildableGeneratorGeoThermal.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResourceNodeGeyser )

AKRResourceNodeGeyser::AKRResourceNodeGeyser()
{
	mCanPlacePortableMiner = false;
	mResourceNodeType = EResourceNodeType::Geyser;
}

void AKRResourceNodeGeyser::BeginPlay()
{
	Super::BeginPlay();
	// One attached generator is the normal case. From two on, none is preferred: all lose their
	// link to the geyser.
	if( mAttachedGeoThermals.Num() >= 2 )
	{
		UE_LOG( LogGame, Log, TEXT( "Found Geothermal Abuse. Clearing all attached Geothermals from geyser %s!" ), *GetFullName() );
		for( AKRBuildableGeneratorGeoThermal* const Generator : mAttachedGeoThermals )
		{
			if( Generator )
			{
				Generator->mExtractableResource = nullptr;
			}
		}
		// A generator that began play earlier has occupied the geyser already.
		SetIsOccupied( false );
	}
}
