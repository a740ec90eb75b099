/*
 * Carries the settings of resource extractors from one building to another. Copying creates a
 * settings object from the extractor, and pasting goes through the remote call class to the
 * server, where AcceptPaste decides whether ApplyPaste may run.
 */
#include "Buildables/KRResourceExtractorClipboard.h"

#include "Buildables/KRBuildableResourceExtractorBase.h"
#include "Character/KRCharacterPlayer.h"
#include "Net/UnrealNetwork.h"
#include "UObject/Package.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResourceExtractorClipboard )

UKRFactoryClipboardSettings* AKRBuildableResourceExtractorBase::CopySettings_Implementation()
{
	UKRResourceExtractorClipboardSettings* const Settings = NewObject<UKRResourceExtractorClipboardSettings>( GetTransientPackage() );
	// The text differs from the name of this class, which ends in Base, so deriving it from the
	// class would change the stored value.
	Settings->CopyFrom( *this, TEXT( "AKRBuildableResourceExtractor" ), UKRResourceExtractorClipboardRCO::StaticClass() );
	return Settings;
}

bool AKRBuildableResourceExtractorBase::PasteSettings_Implementation( UKRFactoryClipboardSettings* settings )
{
	UKRResourceExtractorClipboardSettings* const Settings = Cast<UKRResourceExtractorClipboardSettings>( settings );
	// The cast also yields null for settings copied from a generator or manufacturer, which are
	// therefore refused with false.
	return Settings && Settings->PasteOnto<UKRResourceExtractorClipboardRCO>( *this );
}

void UKRResourceExtractorClipboardRCO::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( UKRResourceExtractorClipboardRCO, mForceNetField_UKRResourceExtractorClipboardRCO, COND_InitialOnly );
}

void UKRResourceExtractorClipboardRCO::Server_PasteSettings_Implementation( AKRBuildableResourceExtractorBase* extractor, AKRCharacterPlayer* player,
	float overclock, float productionBoost, TSubclassOf<UKRPowerShardDescriptor> overclockingShard, TSubclassOf<UKRPowerShardDescriptor> productionBoostShard )
{
	// The extractor is dereferenced only after this check has accepted it.
	if( AcceptPaste( extractor, player, overclock, productionBoost ) )
	{
		ApplyPaste( *extractor, player, overclock, productionBoost, overclockingShard, productionBoostShard );
	}
}
