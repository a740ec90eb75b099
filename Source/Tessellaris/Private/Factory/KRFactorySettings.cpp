/*
 * Supplies shared factory settings: default classes, randomly drawn sounds and the puddle value
 * for a viscosity. Get returns the class default object, so its callers share one set of settings,
 * and a change made through that pointer is seen by the others.
 */
#include "Factory/KRFactorySettings.h"

#include "AkAudioEvent.h"
#include "Blueprints/KRBlueprintShortcut.h"
#include "Engine/StaticMesh.h"
#include "Equipment/KRBoomBoxPlayer.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRResourceMiner.h"
#include "Equipment/KRResourceScanner.h"
#include "Inventory/KRCrate.h"
#include "KRGlobalSettings.h"
#include "Materials/MaterialInstance.h"
#include "Materials/MaterialParameterCollection.h"
#include "Player/KREmoteShortcut.h"
#include "Player/KRFactoryCustomizationShortcut.h"
#include "Progression/KRRecipeShortcut.h"
#include "Resources/KRItemDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFactorySettings )

namespace
{
	UAkAudioEvent* DrawFactorySound( const TArray<TObjectPtr<UAkAudioEvent>>& sounds )
	{
		// RandHelper( 3 ) gives 0, 1 or 2, so the index stays inside the array; an empty array
		// yields null.
		return sounds.IsEmpty() ? nullptr : sounds[ FMath::RandHelper( sounds.Num() ) ].Get();
	}
}

UKRFactorySettings::UKRFactorySettings()
{
	mResourceScannerClass = AKRResourceScanner::StaticClass();
	mBuildGunClass = AKRBuildGun::StaticClass();
	mBoomBoxPlayerClass = AKRBoomBoxPlayer::StaticClass();
	mBoomBoxEquipmentDesc = UKRItemDescriptor::StaticClass();
	mRecipeShortcutClass = UKRRecipeShortcut::StaticClass();
	mCustomizationShortcutClass = UKRFactoryCustomizationShortcut::StaticClass();
	mEmoteShortcutClass = UKREmoteShortcut::StaticClass();
	mBlueprintShortcutClass = UKRBlueprintShortcut::StaticClass();
}

UKRFactorySettings* UKRFactorySettings::Get() { return UKRGlobalSettings::GetFactorySettingsCDO(); }

UAkAudioEvent* UKRFactorySettings::GetRandomConstructionSound() const { return DrawFactorySound( mConstructionSounds ); }

UAkAudioEvent* UKRFactorySettings::GetRandomDismantleSound() const { return DrawFactorySound( mDismantleSounds ); }

float UKRFactorySettings::GetPuddleRequirementForViscosity( float viscosity ) const
{
	FViscosityToPuddlePair Lower;
	Lower.Viscosity = 1.f;
	FViscosityToPuddlePair Upper = Lower;
	// The pairs must be in rising order of viscosity, since the first one above the given
	// viscosity ends the search. With pairs of viscosity 2, puddle 10 and viscosity 4, puddle 20,
	// a viscosity of 3 lies halfway and gives 15.
	for( const FViscosityToPuddlePair& Pair : mViscosityToPuddlePairs )
	{
		if( Pair.Viscosity > viscosity )
		{
			Upper = Pair;
			break;
		}
		Lower = Pair;
	}

	// This also covers a viscosity beyond the last pair.
	if( Upper.Puddle <= 0.f || Upper.Viscosity == Lower.Viscosity )
	{
		// Equal viscosities would make the division below one by zero.
		return Lower.Puddle;
	}
	// A viscosity of 0.5 with a first pair at 2 would give -0.5; the clamp makes that 0, so
	// Lower.Puddle is returned.
	const float Alpha = FMath::Clamp( ( viscosity - Lower.Viscosity ) / ( Upper.Viscosity - Lower.Viscosity ), 0.f, 1.f );
	return FMath::Lerp( Lower.Puddle, Upper.Puddle, Alpha );
}
