/*
 * Reads a setting's applied value as T. An unknown key or another type, such as int32 asked of a
 * float, gives defaultValue.
 */
#pragma once

#include "Settings/KRGameUserSettings.h"
#include "Settings/KRUserSettingApplyType.h"

template<typename T> T UKRGameUserSettings::GetValue( const TCHAR* key, T defaultValue ) const
{
	const UKRUserSettingApplyType* const Setting = FindUserSetting( key );
	return Setting && Setting->GetAppliedValue().GetType() == TVariantTraits<T>::GetType() ? Setting->GetAppliedValue().GetValue<T>() : defaultValue;
}
