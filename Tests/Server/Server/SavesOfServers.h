#pragma once

#include "ProgramProcess.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

/** A folder that several servers use one after the other. */
class FSavesOfServers : public testing::Test
{
public:
	virtual ~FSavesOfServers() override { std::filesystem::remove_all(Folder); }

	std::vector<std::string> With(std::vector<std::string> Arguments = {}) const
	{
		Arguments.push_back("-saveddir=" + Folder);
		return Arguments;
	}

	std::string GetSavePath(const std::string& Name) const { return Folder + "/SaveGames/server/" + Name + ".sav"; }

	/** Lets the servers go on with a session whose name a URL cannot carry whole. */
	void NameSession() const
	{
		std::filesystem::create_directories(Folder + "/Config/LinuxServer");
		std::ofstream(Folder + "/Config/LinuxServer/Game.ini") << "[/Script/DedicatedServer.DedicatedServerSettings]\nmSessionName=Harbor #2\n";
	}

	const std::string Folder = FServerProcess::MakeFolder();
};
