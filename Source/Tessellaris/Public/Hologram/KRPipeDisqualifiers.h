#pragma once

#include "Hologram/KRConstructDisqualifier.h"
#include "KRPipeDisqualifiers.generated.h"

/** The start of a pipe has neither a connection, a floor hole nor a support. */
UCLASS()
class TESSELLARIS_API UKRCDPipeMustSnap : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDPipeMustSnap() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "PipeMustSnap", "A pipe must start at a connection or on a support." ); }
};

/** The pipe is no longer than half a piece of its mesh. */
UCLASS()
class TESSELLARIS_API UKRCDPipeTooShort : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDPipeTooShort() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "PipeTooShort", "The pipe is too short." ); }
};

/** The routing mode cannot join the two ends, or the pipe bends too tightly. */
UCLASS()
class TESSELLARIS_API UKRCDPipeInvalidShape : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDPipeInvalidShape() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "PipeInvalidShape", "The pipe cannot be bent like this." ); }
};

/** No path around the obstacles joins the two ends. */
UCLASS()
class TESSELLARIS_API UKRCDPipeNoPathFound : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDPipeNoPathFound() { mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "PipeNoPathFound", "No way was found for the pipe." ); }
};

/** The pipe bends where the attachment would sit. */
UCLASS()
class TESSELLARIS_API UKRCDPipeAttachmentTooSharpTurn : public UKRConstructDisqualifier
{
	GENERATED_BODY()

public:
	UKRCDPipeAttachmentTooSharpTurn()
	{
		mDisqfualifyingText = NSLOCTEXT( "Disqualifiers", "PipeAttachmentTooSharpTurn", "This must be placed on a straight stretch of pipe." );
	}
};
