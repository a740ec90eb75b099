#pragma once

#include "Misc/Guid.h"

/** The version of objects that an editor has saved. Only the versions that code asks for have names here. */
struct CORE_API FEditorObjectVersion
{
	enum Type
	{
		BeforeCustomVersionWasAdded = 0,
		ComboBoxControllerSupportUpdate = 7,
		VersionPlusOne,
		LatestVersion = VersionPlusOne - 1
	};

	static const FGuid GUID;
};
