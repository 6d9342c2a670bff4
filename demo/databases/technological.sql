-- The demo's technological database, for SQLite. The figures are made up and do not follow the demo plant: tons fed in
-- every ten minutes, from a month ago to a month ahead. MILL_LOG shows those whose time has come.
CREATE TABLE MADE_UP_LOG (T TEXT PRIMARY KEY, CLINKER REAL, GYPSUM REAL, ADDITIVE REAL, POWER REAL, BEARING REAL);

WITH RECURSIVE STEP(N) AS (SELECT 0 UNION ALL SELECT N + 1 FROM STEP WHERE N < 60 * 144)
INSERT INTO MADE_UP_LOG
SELECT datetime('now', 'localtime', 'start of day', '-30 days', (N * 10) || ' minutes'),
       round(15.8 + 0.6 * sin(N / 9.0) + 0.2 * sin(N * 1.7), 2),
       round(0.83 + 0.04 * sin(N / 5.0), 2),
       round(3.3 + 0.2 * sin(N / 13.0) + 0.05 * sin(N * 2.3), 2),
       1850 + 60 * sin(N / 9.0) + 15 * sin(N * 1.1),
       58 + 3 * sin(N / 23.0)
FROM STEP;

CREATE VIEW MILL_LOG AS SELECT * FROM MADE_UP_LOG WHERE T <= datetime('now', 'localtime');
