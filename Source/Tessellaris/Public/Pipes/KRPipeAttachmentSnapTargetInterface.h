#pragma once

#include "UObject/Interface.h"
#include "KRPipeAttachmentSnapTargetInterface.generated.h"

UINTERFACE()
class TESSELLARIS_API UKRPipeAttachmentSnapTargetInterface : public UInterface
{
	GENERATED_BODY()
};

/** Marks a building to whose pipe connections the hologram of a junction, a pump or a valve snaps. */
class TESSELLARIS_API IKRPipeAttachmentSnapTargetInterface
{
	GENERATED_BODY()
};

UINTERFACE()
class TESSELLARIS_API UKRPipeHyperAttachmentSnapTargetInterface : public UInterface
{
	GENERATED_BODY()
};

/** Marks a building to whose hypertube connections the hologram of a booster or a hypertube junction snaps. */
class TESSELLARIS_API IKRPipeHyperAttachmentSnapTargetInterface
{
	GENERATED_BODY()
};
