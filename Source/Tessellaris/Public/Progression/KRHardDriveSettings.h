#pragma once

#include "Settings/KRSettings.h"
#include "KRHardDriveSettings.generated.h"

/** What hard drives offer when they are researched. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRHardDriveSettings : public UKRSettings
{
	GENERATED_BODY()
};
