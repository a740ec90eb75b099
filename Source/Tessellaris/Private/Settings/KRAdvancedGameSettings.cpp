#include "Settings/KRAdvancedGameSettings.h"

#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRAdvancedGameSettings)

void UKRAdvancedGameSettings::DeserializeSettingsFromString( const FString& settings )
{
	UE_LOG( LogGame, Warning, TEXT( "Advanced game settings are not available: '%s' is not applied" ), *settings );
}
