#pragma once

#include "Containers/UnrealString.h"

/** Tells whether two processes can play together, which needs the same project version and protocol. Game thread only. */
struct CORE_API FNetworkVersion
{
	static void SetProjectVersion(const TCHAR* Version);
	static const FString& GetProjectVersion();

	static uint32 GetLocalNetworkVersion(bool bAllowOverrideDelegate = true);
	static bool IsNetworkCompatible(uint32 LocalNetworkVersion, uint32 RemoteNetworkVersion) { return LocalNetworkVersion == RemoteNetworkVersion; }
	static uint32 GetNetworkCompatibleChangelist();
	/** Raise this number when code sends other bytes than before, though no type has changed. Changes of types are noticed without it. */
	static uint32 GetEngineNetworkProtocolVersion() { return 4; }
};
