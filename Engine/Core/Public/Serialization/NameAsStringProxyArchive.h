#pragma once

#include "Serialization/ArchiveProxy.h"

/** Stores names as text, whatever the wrapped archive does. */
struct CORE_API FNameAsStringProxyArchive : public FArchiveProxy
{
	explicit FNameAsStringProxyArchive(FArchive& InInnerArchive)
		: FArchiveProxy(InInnerArchive)
	{}

	using FArchiveProxy::operator<<;
	FArchive& operator<<(FName& Name) override;
};
