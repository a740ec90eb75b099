#pragma once

#include "NavAreas/NavArea.h"
#include "KRNavArea.generated.h"

/** Ground in a factory. */
UCLASS( Config = Engine )
class TESSELLARIS_API UKRNavArea_Factory : public UNavArea
{
	GENERATED_BODY()

public:
	UKRNavArea_Factory();
};

/** Rocks and undergrowth, which creatures avoid if another way is as short. */
UCLASS( Config = Engine )
class TESSELLARIS_API UKRNavArea_HardNature : public UNavArea
{
	GENERATED_BODY()

public:
	UKRNavArea_HardNature();
};

/** Ground under water. */
UCLASS( Config = Engine )
class TESSELLARIS_API UKRNavArea_Water : public UNavArea
{
	GENERATED_BODY()

public:
	UKRNavArea_Water();
};
