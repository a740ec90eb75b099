#include "Creature/KRLootSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLootSettings )

UKRLootSettings* UKRLootSettings::GetLootSettingsDefaultObject( TSubclassOf<UKRLootSettings> inClass )
{
	return inClass ? inClass.GetDefaultObject() : nullptr;
}
