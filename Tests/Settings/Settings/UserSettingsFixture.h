#pragma once

#include "WorldFixture.h"

#include "Misc/ConfigCacheIni.h"
#include "Settings/KRGameUserSettings.h"
#include "Settings/KRUserSettingApplyType.h"
#include "UObject/StrongObjectPtr.h"

/** Changes the user settings and their file. The settings of the engine return to their defaults with the fixture. */
class FUserSettings : public FWorldFixture
{
public:
	static constexpr const TCHAR* Section = TEXT("/Script/Tessellaris.KRGameUserSettings");

	virtual ~FUserSettings() override
	{
		TArray<UKRUserSettingApplyType*> All;
		Settings().GetAllUserSettings(All);
		for (UKRUserSettingApplyType* Setting : All)
		{
			Setting->ResetToDefaultValue(true);
		}
	}

	/** The settings of the engine, which all worlds share. */
	static UKRGameUserSettings& Settings() { return *UKRGameUserSettings::GetKRGameUserSettings(); }

	void WriteFile(const TCHAR* Ints, const TCHAR* Floats)
	{
		SetConfig(Section, TEXT("mIntValues"), Ints, GGameUserSettingsIni);
		SetConfig(Section, TEXT("mFloatValues"), Floats, GGameUserSettingsIni);
	}

	static FString ReadFile(const TCHAR* Key) { return GConfig->GetStr(Section, Key, GGameUserSettingsIni); }

	/** What a new start of the program makes of the file. */
	static TStrongObjectPtr<UKRGameUserSettings> Start()
	{
		TStrongObjectPtr<UKRGameUserSettings> Started(NewObject<UKRGameUserSettings>());
		Started->LoadSettings();
		return Started;
	}
};
