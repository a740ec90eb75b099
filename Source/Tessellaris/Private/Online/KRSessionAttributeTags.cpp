/*
 * Defines native gameplay tags under Session.CustomAttribute, one for each custom attribute of a
 * session that code refers to. A tag is registered under its string when the module loads, so the
 * C++ symbol may be renamed freely, while text that holds the tag depends on the string.
 */
#include "Online/KRSessionAttributeTags.h"

namespace KRSessionAttributeTags
{
	UE_DEFINE_GAMEPLAY_TAG( SaveSessionName, "Session.CustomAttribute.SaveSessionName" )
	UE_DEFINE_GAMEPLAY_TAG( IsCreativeModeEnabled, "Session.CustomAttribute.IsCreativeModeEnabled" )
	UE_DEFINE_GAMEPLAY_TAG( BuildVersion, "Session.CustomAttribute.BuildVersion" )
	UE_DEFINE_GAMEPLAY_TAG( PlayDuration, "Session.CustomAttribute.PlayDuration" )
	UE_DEFINE_GAMEPLAY_TAG( LastDurationUpdateTimestamp, "Session.CustomAttribute.LastDurationUpdateTimestamp" )
	UE_DEFINE_GAMEPLAY_TAG( SessionState, "Session.CustomAttribute.SessionState" )
	UE_DEFINE_GAMEPLAY_TAG( NumSessionMembers, "Session.CustomAttribute.NumSessionMembers" )
	UE_DEFINE_GAMEPLAY_TAG( CurrentGamePhase, "Session.CustomAttribute.CurrentGamePhase" )
	UE_DEFINE_GAMEPLAY_TAG( ActiveSchematic, "Session.CustomAttribute.ActiveSchematic" )
}
