/*
 * Hands out the default objects of the settings classes named in UKRGlobalSettings, through one
 * shared template that loads, checks and roots them.
 */
#include "KRGlobalSettings.h"

#include "Factory/KRFactorySettings.h"
#include "KRLogCategories.h"
#include "Progression/KRHardDriveSettings.h"
#include "World/KRDropPodSettings.h"
#include "World/KREnvironmentSettings.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGlobalSettings )

namespace
{
	/** The default object of the class that a setting names, kept from the garbage collector. */
	template<typename SettingsType> SettingsType* GetRootedDefaults( const TSoftClassPtr<SettingsType>& Setting )
	{
		// Loads the class on the spot if it is not in memory, so a first call can block.
		UClass* Class = Setting.LoadSynchronous();
		if( !Class || !Class->IsChildOf( SettingsType::StaticClass() ) )
		{
			// An unset setting falls back silently; only one that names something unusable is
			// logged.
			UE_CLOG( !Setting.IsNull(), LogGame, Error, TEXT( "'%s' is no class of %s, using the defaults" ), *Setting.ToString(),
				*SettingsType::StaticClass()->GetName() );
			// The native class always exists, so callers never get null.
			Class = SettingsType::StaticClass();
		}

		SettingsType* Defaults = CastChecked<SettingsType>( Class->GetDefaultObject() );
		// Repeated calls reach the same default object, which needs rooting only once.
		if( !Defaults->IsRooted() )
		{
			Defaults->AddToRoot();
		}
		return Defaults;
	}
}

UKRFactorySettings* UKRGlobalSettings::GetFactorySettingsCDO() { return GetRootedDefaults( GetDefault<UKRGlobalSettings>()->mFactorySettings ); }

UKRDropPodSettings* UKRGlobalSettings::GetDropPodSettingsCDO() { return GetRootedDefaults( GetDefault<UKRGlobalSettings>()->mDropPodSettings ); }

UKRHardDriveSettings* UKRGlobalSettings::GetHardDriveSettingsCDO() { return GetRootedDefaults( GetDefault<UKRGlobalSettings>()->mHardDriveSettings ); }

UKREnvironmentSettings* UKRGlobalSettings::GetEnvironmentSettingsCDO() { return GetRootedDefaults( GetDefault<UKRGlobalSettings>()->mEnvironmentSettings ); }
