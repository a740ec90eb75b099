#pragma once

#include "HAL/CriticalSection.h"

/** Holds a lock until the end of the scope, or until Unlock is called. */
template<typename MutexType> class TScopeLock
{
public:
	explicit TScopeLock(MutexType* InMutex)
		: Mutex(InMutex)
	{
		Mutex->Lock();
	}
	explicit TScopeLock(MutexType& InMutex)
		: TScopeLock(&InMutex)
	{}
	~TScopeLock() { Unlock(); }
	TScopeLock(const TScopeLock&) = delete;
	TScopeLock& operator=(const TScopeLock&) = delete;

	void Unlock()
	{
		if (Mutex)
		{
			Mutex->Unlock();
			Mutex = nullptr;
		}
	}

private:
	MutexType* Mutex;
};

using FScopeLock = TScopeLock<FCriticalSection>;
