/*
 * Lets players copy the settings of one generator to another. CopySettings fills a settings object
 * from the generator, and PasteSettings applies such an object through the remote call class,
 * whose server function changes the generator only after AcceptPaste has agreed.
 */
#include "Buildables/KRGeneratorClipboard.h"

#include "Buildables/KRBuildableGenerator.h"
#include "Character/KRCharacterPlayer.h"
#include "Net/UnrealNetwork.h"
#include "UObject/Package.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGeneratorClipboard )

UKRFactoryClipboardSettings* AKRBuildableGenerator::CopySettings_Implementation()
{
	// The transient package is never saved, so copied settings do not end up in a saved package.
	UKRGeneratorClipboardSettings* const Settings = NewObject<UKRGeneratorClipboardSettings>( GetTransientPackage() );
	Settings->CopyFrom( *this, TEXT( "AKRBuildableGenerator" ), UKRGeneratorClipboardRCO::StaticClass() );
	return Settings;
}

bool AKRBuildableGenerator::PasteSettings_Implementation( UKRFactoryClipboardSettings* settings )
{
	UKRGeneratorClipboardSettings* const Settings = Cast<UKRGeneratorClipboardSettings>( settings );
	// Null or the settings of another kind of building fail the cast, and the paste returns false
	// without touching the generator.
	return Settings && Settings->PasteOnto<UKRGeneratorClipboardRCO>( *this );
}

void UKRGeneratorClipboardRCO::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The property is sent only with the first replication of the object.
	DOREPLIFETIME_CONDITION( UKRGeneratorClipboardRCO, mForceNetField_UKRGeneratorClipboardRCO, COND_InitialOnly );
}

void UKRGeneratorClipboardRCO::Server_PasteSettings_Implementation( AKRBuildableGenerator* generator, AKRCharacterPlayer* player, float overclock,
	float productionBoost, TSubclassOf<UKRPowerShardDescriptor> overclockingShard, TSubclassOf<UKRPowerShardDescriptor> productionBoostShard )
{
	if( AcceptPaste( generator, player, overclock, productionBoost ) )
	{
		ApplyPaste( *generator, player, overclock, productionBoost, overclockingShard, productionBoostShard );
	}
}
