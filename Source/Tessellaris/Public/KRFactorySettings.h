#pragma once

#include "Settings/KRSettings.h"
#include "KRFactorySettings.generated.h"

/** What all buildings and holograms have in common. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRFactorySettings : public UKRSettings
{
	GENERATED_BODY()
};
