/*
 * Sets up pillars for the lightweight buildable subsystem and moves pillars from old saves off
 * their legacy swatch.
 */
#include "Buildables/KRBuildablePillar.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePillar )

static constexpr int32 LastSaveVersionWithLegacyPillarSwatch = 30;

AKRBuildablePillar::AKRBuildablePillar( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mManagedByLightweightBuildableSubsystem = true;
}

void AKRBuildablePillar::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	// A swatch other than the legacy one is kept, even in an old save.
	if( saveVersion <= LastSaveVersionWithLegacyPillarSwatch && mLegacySwatch && mCustomizationData.SwatchDesc == mLegacySwatch )
	{
		mCustomizationData.SwatchDesc = GetDefaultSwatchCustomizationOverride( this );
	}
}

// The initializer must be told before the parent constructor runs, since that is where default
// subobjects are made.
AKRBuildablePillarLightweight::AKRBuildablePillarLightweight( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer.DoNotCreateDefaultSubobject( MeshComponentFName ) )
{}
